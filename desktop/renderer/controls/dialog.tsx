import { type ReactNode, useId, useRef } from "react";
import { cn } from "./cn.ts";
import { showInTopLayer } from "./top-layer.ts";
import { useModal } from "./use-modal.ts";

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

export function Dialog({ open, ...rest }: DialogProps) {
  return open && <OpenDialog {...rest} />;
}

function OpenDialog(props: Omit<DialogProps, "open">) {
  const { onClose, title, description, children, footer, variant, className } = props;
  const surface = useRef<HTMLElement>(null);
  const titleId = useId();
  const descriptionId = useId();
  useModal(surface, onClose);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does by keyboard what a press beside the dialog does.
    <div
      ref={showInTopLayer}
      popover="manual"
      role="presentation"
      className="ui-dialog-scrim"
      onMouseDown={(event) => {
        if (event.target === event.currentTarget) onClose();
      }}
    >
      <section
        ref={surface}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        aria-describedby={description ? descriptionId : undefined}
        className={cn("glass-surface ui-dialog", variant === "sheet" && "ui-dialog--sheet", className)}
        data-material="sheet"
        tabIndex={-1}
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
      </section>
    </div>
  );
}
