/** Reports where a pressed pointer is until it's released. Answers the function that ends it early. */
export function followPointer(onMove: (x: number) => void, onEnd: () => void): () => void {
  const move = (event: PointerEvent) => onMove(event.clientX);
  const end = () => {
    delete document.documentElement.dataset.resizing;
    window.removeEventListener("pointermove", move);
    window.removeEventListener("pointerup", end);
    window.removeEventListener("pointercancel", end);
    onEnd();
  };
  // Style sheets suspend their width transitions while this mark stands.
  document.documentElement.dataset.resizing = "1";
  window.addEventListener("pointermove", move);
  window.addEventListener("pointerup", end);
  window.addEventListener("pointercancel", end);
  return end;
}
