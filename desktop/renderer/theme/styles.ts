// The window's style sheets in their order; a feature's own sheet is imported by its component.
import "@fontsource-variable/inter/wght.css";
import "@fontsource-variable/jetbrains-mono/wght.css";
import "./tokens.css";
import "./materials.css";
import "./base.css";
import "../controls/controls.css";
