import { useEffect } from "react";
import type { VendorModelCatalog } from "../../shared/requests.ts";
import { loadModels } from "./crew-actions.ts";
import { useApp, useAppState } from "./use-app.ts";

/** The models that a vendor offers, read anew when it comes into view; null when they couldn't be read. */
export function useModelCatalog(vendor: string): { catalog: VendorModelCatalog | null; loading: boolean } {
  const app = useApp();
  const read = useAppState((state) => state.modelCatalogs[vendor]);
  useEffect(() => void loadModels(app, vendor), [app, vendor]);
  return { catalog: read === "loading" || !read ? null : read, loading: read === "loading" };
}
