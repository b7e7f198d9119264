import type { ComponentProps, ReactNode } from "react";
import { cn } from "./cn.ts";

export interface MenuItemProps extends ComponentProps<"button"> {
  icon?: ReactNode;
  /** Right-hand text, such as the keys that do the same. */
  hint?: ReactNode;
  danger?: boolean;
}

/** One line of a `Popover` whose role is "menu". */
export function MenuItem({ icon, hint, danger, className, children, ...rest }: MenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      tabIndex={-1}
      className={cn("ui-menu-item", danger && "ui-menu-item--danger", className)}
      {...rest}
    >
      {icon && <span className="ui-menu-item__icon">{icon}</span>}
      <span className="ui-menu-item__label">{children}</span>
      {hint && <span className="ui-menu-item__hint">{hint}</span>}
    </button>
  );
}
