import { Glyph } from "../controls/icons.tsx";

const sun = (
  <path d="M12 3v6M12 15v6M3 12h6M15 12h6M5.6 5.6l4.3 4.3M14.1 14.1l4.3 4.3M18.4 5.6l-4.3 4.3M9.9 14.1l-4.3 4.3" />
);
const knot = <path d="M12 3 19.8 7.5v9L12 21l-7.8-4.5v-9L12 3ZM8 9.7l4-2.3 4 2.3v4.6l-4 2.3-4-2.3V9.7Z" />;

// Our own drawings, not the vendors' marks.
const MARKS: Record<string, typeof sun> = {
  "claude-code": sun,
  claude: sun,
  anthropic: sun,
  codex: knot,
  openai: knot,
  cursor: <path d="M5 4.5 19.5 11l-6.2 2.3L11 19.5 5 4.5Z" />,
  opencode: <path d="M8.5 5H5v14h3.5M15.5 5H19v14h-3.5M10 12h4" />,
  kiro: <path d="M6 20V10.5a6 6 0 0 1 12 0V20l-3-2.2-3 2.2-3-2.2L6 20ZM10 10.5v1.5M14 10.5v1.5" />,
};

/** The mark of an agent vendor, by its id or its provider's name. */
export function VendorIcon({ vendor, size = 14 }: { vendor: string; size?: number }) {
  return (
    <span style={{ display: "inline-grid", flex: "none" }} aria-hidden="true">
      <Glyph size={size}>{MARKS[vendor] ?? <path d="M7 7h10v10H7zM12 3v4M12 17v4" />}</Glyph>
    </span>
  );
}
