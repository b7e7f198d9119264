/*
 * Starts the renderer: logs uncaught errors and rejections, applies the desk appearance, then
 * renders the app inside its error boundary into #root.
 */
import "./zod-without-eval.ts";
import { createRoot } from "react-dom/client";
import "./theme/styles.ts";
import { App } from "./app/app.tsx";
import { RendererErrorBoundary } from "./app/renderer-error-boundary.tsx";
import { bootDeskAppearance } from "./theme/desk-appearance.ts";

window.addEventListener("error", ({ error, message }) => console.error("[renderer] uncaught error", error ?? message));
window.addEventListener("unhandledrejection", ({ reason }) => console.error("[renderer] unhandled rejection", reason));

bootDeskAppearance();
const root = document.getElementById("root");
// Stops with a clear message here, since createRoot can't work without a container.
if (!root) throw new Error("renderer: #root missing from index");
createRoot(root).render(
  <RendererErrorBoundary>
    <App />
  </RendererErrorBoundary>,
);
