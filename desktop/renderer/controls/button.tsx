/*
 * Renders a styled button whose type defaults to "button", because HTML's own default would submit
 * a surrounding form; a caller can still ask for "submit".
 */
import type { ComponentProps } from "react";
import { cn } from "./cn.ts";

export interface ButtonProps extends ComponentProps<"button"> {
  /** `default` is the one primary action of its place. */
  variant?: "default" | "secondary" | "outline" | "ghost" | "destructive";
  size?: "sm" | "md" | "icon";
}

export function Button({ variant = "outline", size = "md", type = "button", className, ...rest }: ButtonProps) {
  return <button type={type} className={cn("ui-btn", `ui-btn--${variant}`, `ui-btn--${size}`, className)} {...rest} />;
}
