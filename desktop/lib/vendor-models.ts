/*
 * Answers three requests about the models of a vendor. Two check the vendor id, ask the adapters
 * and throw on an unknown vendor. The third asks the brain and reports a failure as an
 * "unavailable" answer, so its caller has to look at the status.
 */
import { listVendorModels, resolveVendorModel } from "@zova/adapters/vendor-models";
import { isVendorId, type VendorId } from "@zova/contracts/vendors/vendor-id";
import { defaultCoordinatorVendor } from "@zova/contracts/vendors/vendor-sets";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";

/**
 * Lower-case letters and digits, with dots, underscores and hyphens after the first character:
 * "gpt-5.1" passes, while "Codex", "-x", "a/b" and an empty text don't.
 */
const LANE_NAME = /^[a-z0-9][a-z0-9._-]*$/;

/** The models that agents can run: as their tools list them for the chat, as the brain governs them for the crew. */
export function registerVendorModels({ handle }: RequestHandlers, desk: Pick<ChatDesk, "client">): void {
  handle("listVendorModels", ({ vendor }) => {
    if (!isVendorId(vendor)) throw new Error("Unknown vendor for model catalogue.");
    return listVendorModels(vendor);
  });

  // The default stands in only for undefined; a null goes on to the check as it is.
  handle("resolveVendorModel", ({ vendor = defaultCoordinatorVendor() }) => {
    if (!isVendorId(vendor)) throw new Error("A known vendor id is required to resolve a model.");
    return resolveVendorModel(vendor);
  });

  handle("vendorModels", async (request) => {
    // A missing vendor becomes an empty text, which the pattern then refuses.
    const vendor = String(request.vendor ?? "").trim();
    const unavailable = (reason: string) => ({ status: "unavailable", reason, retryable: false }) as const;
    if (!LANE_NAME.test(vendor)) return unavailable(`'${vendor.slice(0, 32)}' is not a lane name.`);
    try {
      // The brain knows which vendors there are.
      const catalog = await desk.client.getVendorModels(vendor as VendorId, { refresh: request.refresh === true });
      return { status: "ok", vendor, ...catalog } as const;
    } catch (error) {
      return unavailable((error as Error).message);
    }
  });
}
