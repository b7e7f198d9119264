/*
 * Renders a small label whose tone and variant become class names; a caller's class is added to
 * them, while its other attributes are spread last and can replace `data-tone`.
 */
import type { ComponentProps } from "react";
import { cn } from "./cn.ts";

export interface BadgeProps extends ComponentProps<"span"> {
  tone?: "neutral" | "accent" | "ready" | "warn" | "danger";
  variant?: "soft" | "outline";
  dot?: boolean;
}

export function Badge({ tone = "neutral", variant = "soft", dot, className, children, ...rest }: BadgeProps) {
  return (
    <span className={cn("ui-badge", `ui-badge--${tone}`, `ui-badge--${variant}`, className)} data-tone={tone} {...rest}>
      {dot && <span className="ui-badge__dot" aria-hidden="true" />}
      {children}
    </span>
  );
}
