/*
 * Lets the user choose the desk theme and tells which one is in effect. The theme hook supplies
 * both the choice and the resulting desk, and its setter takes the new choice straight from the
 * segmented control. On Apple platforms a note adds whether the window has its glass effect.
 */
import { Badge } from "../controls/badge.tsx";
import { SegmentedControl } from "../controls/segmented-control.tsx";
import { isApple } from "../platform.ts";
import { useDeskTheme } from "../theme/use-desk-theme.ts";

/**
 * Worked out once, when the module loads, and used in both the option's tooltip and the badge.
 */
const SYSTEM = isApple() ? "macOS" : "the system";

const OPTIONS = [
  { value: "system", label: "System", title: `Follow the appearance of ${SYSTEM}` },
  { value: "light", label: "Light", title: "Always the light desk" },
  { value: "dark", label: "Dark", title: "Always the dark desk" },
] as const;

export function AppearanceSection() {
  const theme = useDeskTheme();
  // Until the hook has a theme to give, the whole section stays out of the page.
  if (!theme) return null;
  const { deskTheme, themeSource, vibrancy, setThemeSource } = theme;
  // `themeSource` is what the user chose, `deskTheme` what is shown as a result. With "system"
  // chosen and a dark desk on a Mac, the badge reads "Following macOS · Dark"; with "dark" chosen
  // it reads "Dark desk".
  const word = deskTheme === "light" ? "Light" : "Dark";
  return (
    <section id="settings-appearance">
      <h3>Appearance</h3>
      <div className="page-line">
        <SegmentedControl label="Desk theme" value={themeSource} onValueChange={setThemeSource} options={OPTIONS} />
        <Badge variant="outline" dot aria-live="polite">
          {themeSource === "system" ? `Following ${SYSTEM} · ${word}` : `${word} desk`}
        </Badge>
      </div>
      {isApple() && (
        <p className="page-note">
          {vibrancy
            ? "The window uses macOS glass. Turn on Reduce Transparency in System Settings › Accessibility for solid surfaces."
            : "Solid surfaces: macOS glass is off (Reduce Transparency, or this Mac does not offer it)."}
        </p>
      )}
    </section>
  );
}
