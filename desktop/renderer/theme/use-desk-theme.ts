/*
 * Ties the desk's appearance to React. One hook holds the main window's theme as state and changes
 * it, the other lets a detached window follow; both get the kept answer, the boot's answer and
 * later pushes through one shared subscription. The boot must have been started before they mount,
 * or they would wait on an empty promise instead of its answer.
 */
import { createContext, useCallback, useContext, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { DeskThemeSource } from "../../shared/desk-theme.ts";
import {
  type Answer,
  applyDeskAppearanceToDocument,
  bootedAppearance,
  type DeskTheme,
  initialVibrancy,
  keptAppearance,
  onAppearancePush,
  osPrefersDark,
  readPersistedDeskThemeSource,
  remember,
  reportDeskTheme,
  resolveDeskTheme,
  stampAnswer,
  toggledDeskThemeSource,
  watchOsTheme,
  writePersistedDeskThemeSource,
} from "./desk-appearance.ts";

export interface DeskThemeState {
  deskTheme: DeskTheme;
  themeSource: DeskThemeSource;
  vibrancy: boolean;
  toggleDeskTheme(): void;
  setThemeSource(source: DeskThemeSource): void;
}

const DeskThemeContext = createContext<DeskThemeState | null>(null);
export const DeskThemeProvider = DeskThemeContext.Provider;

/** Null outside the main window. */
export function useDeskTheme(): DeskThemeState | null {
  return useContext(DeskThemeContext);
}

/** The main window's theme; its root view provides it to the tree. */
export function useDeskThemeState(): DeskThemeState {
  const [themeSource, setSource] = useState(readPersistedDeskThemeSource);
  const [systemDark, setSystemDark] = useState(osPrefersDark);
  const [vibrancy, setVibrancy] = useState(initialVibrancy);
  // Lets long-lived listeners and code after an await see the newest choice, where themeSource
  // would be the one of an older render.
  const currentSource = useRef(themeSource);
  const deskTheme = resolveDeskTheme(themeSource, systemDark);

  const changeSource = useCallback((source: DeskThemeSource) => {
    currentSource.current = source;
    setSource(source);
  }, []);

  const setThemeSource = useCallback(
    async (source: DeskThemeSource) => {
      changeSource(source);
      writePersistedDeskThemeSource(source);
      // System changes are ignored while a fixed theme is chosen, so the remembered preference may
      // be old and is read again.
      if (source === "system") setSystemDark(osPrefersDark());
      // Null means a failed report or an answer older than the kept one; the choice made above
      // stays either way.
      const answer = remember(await reportDeskTheme(source));
      if (!answer) return;
      setVibrancy(answer.vibrancy);
      // A quick second choice must not be undone by the answer to the first.
      if (source === "system" && currentSource.current === "system") setSystemDark(answer.dark);
    },
    [changeSource],
  );

  useEffect(() => {
    const follow = (answer: Answer) => {
      if (!answer) return;
      setVibrancy(answer.vibrancy);
      changeSource(answer.themeSource);
      if (answer.themeSource === "system") setSystemDark(answer.dark);
    };
    return followAppearance(follow, (dark) => {
      if (currentSource.current === "system") setSystemDark(dark);
    });
  }, [changeSource]);

  // A layout effect runs before the browser paints, so no frame shows the old marks.
  useLayoutEffect(() => applyDeskAppearanceToDocument(deskTheme, vibrancy), [deskTheme, vibrancy]);

  return {
    deskTheme,
    themeSource,
    vibrancy,
    setThemeSource,
    // Starts from the theme on show: "system" on a dark desk becomes a stored "light".
    toggleDeskTheme: () => setThemeSource(toggledDeskThemeSource(deskTheme)),
  };
}

/** A detached window takes on whatever the main process tells. */
export function useAdoptedDeskAppearance(): void {
  useEffect(() => {
    // Plain variables are enough, since this hook writes to the document and renders nothing.
    let source = readPersistedDeskThemeSource();
    let vibrancy = initialVibrancy();
    const follow = (answer: Answer) => {
      if (!answer) return;
      source = answer.themeSource;
      vibrancy = answer.vibrancy;
      stampAnswer(answer);
    };
    return followAppearance(follow, (dark) => {
      if (source === "system") applyDeskAppearanceToDocument(dark ? "dark" : "light", vibrancy);
    });
  }, []);
}

/** First what is known, then what the boot learns, then every push and every change of the system's own theme. */
function followAppearance(follow: (answer: Answer) => void, systemChanged: (dark: boolean) => void): () => void {
  let mounted = true;
  follow(keptAppearance());
  bootedAppearance().then(() => {
    // The promise can't be cancelled, so the flag keeps a late answer from an unmounted view.
    if (mounted) follow(keptAppearance());
  });
  // A stale push becomes null here, and both followers ignore null.
  const endPush = onAppearancePush((answer) => follow(remember(answer)));
  const endWatch = watchOsTheme(systemChanged);
  return () => {
    mounted = false;
    endPush();
    endWatch();
  };
}
