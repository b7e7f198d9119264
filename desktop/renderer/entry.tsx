import { createRoot } from "react-dom/client";
import { config } from "zod/v4/core";
import "./theme/styles.ts";
import { bootDeskAppearance } from "./theme/desk-appearance.ts";

// The page's policy forbids compiled schemas.
config({ jitless: true });
bootDeskAppearance();

const root = document.getElementById("root");
if (!root) throw new Error("renderer: #root missing from index");
createRoot(root).render(<div className="app quiet" aria-busy="true" />);
