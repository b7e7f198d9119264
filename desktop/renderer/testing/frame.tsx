// The frame's pieces against a scripted desktop, one by one: /testing/frame.html?show=palette&light
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import "../theme/styles.ts";
import { CommandPalette } from "../navigation/command-palette.tsx";
import { IconRail } from "../navigation/icon-rail.tsx";
import { railPaletteCommands } from "../navigation/rail-palette-commands.ts";
import { openShortcutSheet, ShortcutSheet } from "../navigation/shortcut-sheet.tsx";
import { installFakeBridge } from "./fake-bridge.ts";

const query = new URLSearchParams(location.search);
document.documentElement.dataset.deskTheme = query.has("light") ? "light" : "dark";
installFakeBridge();

const nothing = () => {};

const PIECES: Record<string, () => ReactNode> = {
  palette: () => (
    <CommandPalette
      open
      onClose={nothing}
      onOpenShortcuts={nothing}
      commands={[
        { id: "new", label: "New session", hint: "Ctrl+N", run: nothing },
        { id: "theme", label: "Switch to light desk", run: nothing },
        ...railPaletteCommands(nothing, { hasChat: true, graphReady: false }),
      ]}
    />
  ),
  shortcuts: () => {
    setTimeout(openShortcutSheet, 50);
    return <ShortcutSheet />;
  },
  rail: () => (
    <div className="sidebar" style={{ width: 248, height: "100%", background: "var(--material-ground)" }}>
      <IconRail active="mission" pendingDecisions={3} needsYouCount={1} crewActive fleet={[]} onNavigate={nothing} />
    </div>
  ),
};

createRoot(document.getElementById("root")!).render(PIECES[query.get("show") ?? "palette"]!());
