import { type ComponentProps, useRef } from "react";
import { cn } from "./cn.ts";
import { showInTopLayer } from "./top-layer.ts";
import { useModal } from "./use-modal.ts";

export interface ModalProps extends ComponentProps<"section"> {
  /** Escape, or a press beside the surface. */
  onClose: () => void;
  /** A press beside it does nothing. */
  sticky?: boolean;
  scrimClassName?: string;
}

/** A surface over the whole window that holds the focus while it's mounted. */
export function Modal({ onClose, sticky, scrimClassName, className, ...rest }: ModalProps) {
  const surface = useRef<HTMLElement>(null);
  useModal(surface, onClose);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does by keyboard what a press beside the surface does.
    <div
      ref={showInTopLayer}
      popover="manual"
      role="presentation"
      className={cn("ui-dialog-scrim", scrimClassName)}
      onMouseDown={(event) => {
        if (!sticky && event.target === event.currentTarget) onClose();
      }}
    >
      <section
        ref={surface}
        role="dialog"
        aria-modal="true"
        className={cn("glass-surface ui-modal", className)}
        data-material="sheet"
        tabIndex={-1}
        {...rest}
      />
    </div>
  );
}
