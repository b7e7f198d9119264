/*
 * Wraps the native label, input and textarea with shared class names; a caller's class is added,
 * and other attributes pass through, with inputs defaulting to type "text".
 */
import type { ComponentProps } from "react";
import { cn } from "./cn.ts";

export function Label({ className, ...rest }: ComponentProps<"label">) {
  // biome-ignore lint/a11y/noLabelWithoutControl: the caller names the control with htmlFor.
  return <label className={cn("ui-label", className)} {...rest} />;
}

export function Input({ type = "text", className, ...rest }: ComponentProps<"input">) {
  return <input type={type} className={cn("ui-input", className)} {...rest} />;
}

export function Textarea({ className, ...rest }: ComponentProps<"textarea">) {
  return <textarea className={cn("ui-textarea", className)} {...rest} />;
}
