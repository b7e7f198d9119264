/*
 * Lays out a title, description, body and footer inside a modal surface and links the first two to
 * it by generated ids. Empty parts leave no wrapper behind.
 */
import { type ReactNode, useId } from "react";
import { cn } from "./cn.ts";
import { Modal } from "./modal.tsx";

export interface DialogProps {
  open: boolean;
  onClose: () => void;
  title: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
  footer?: ReactNode;
  variant?: "dialog" | "sheet";
  className?: string;
}

export function Dialog({ open, onClose, title, description, children, footer, variant, className }: DialogProps) {
  const titleId = useId();
  const descriptionId = useId();
  // This return has to stay below the hooks, which must run in the same order on each render.
  // Closing unmounts the modal and its children, so state held inside them is lost.
  if (!open) return null;
  return (
    <Modal
      onClose={onClose}
      aria-labelledby={titleId}
      aria-describedby={description ? descriptionId : undefined}
      className={cn("ui-dialog", variant === "sheet" && "ui-dialog--sheet", className)}
    >
      <header className="ui-dialog__head">
        <h2 id={titleId} className="ui-dialog__title">
          {title}
        </h2>
        {description && (
          <p id={descriptionId} className="ui-dialog__description">
            {description}
          </p>
        )}
      </header>
      {children && <div className="ui-dialog__body">{children}</div>}
      {footer && <footer className="ui-dialog__footer">{footer}</footer>}
    </Modal>
  );
}
