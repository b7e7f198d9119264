// The least that a page of ours can be: what the window's first paint is measured against.
import { createRoot } from "react-dom/client";

createRoot(document.getElementById("root")!).render(<p>Ready</p>);
