/*
 * Draws the app into the page's #root element, inside the error boundary. The bare import stands
 * first because modules run in import order, so its effect is in place before the modules of the
 * app are evaluated.
 */
import "../zod-without-eval.ts";
import { createRoot } from "react-dom/client";
import { App } from "./app.tsx";
import { RendererErrorBoundary } from "./renderer-error-boundary.tsx";

export function mountApp(): void {
  const root = document.getElementById("root");
  if (!root) throw new Error("renderer: #root missing from index");
  createRoot(root).render(
    <RendererErrorBoundary>
      <App />
    </RendererErrorBoundary>,
  );
}
