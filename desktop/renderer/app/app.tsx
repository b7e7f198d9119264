/*
 * Creates the window's app object, starts it and passes it down by context, then lets the desktop
 * state choose between three views. Until a first state has arrived the inert frame stands. After
 * that a required but unsatisfied GitHub gate puts the sign-in screen in front, and otherwise the
 * desk itself shows.
 */
import { useEffect, useState } from "react";
import { SignInScreen } from "../sign-in/sign-in-screen.tsx";
import { DeskThemeProvider, useDeskThemeState } from "../theme/use-desk-theme.ts";
import { applied, createApp } from "./create-app.ts";
import { DeskFrame } from "./desk-frame.tsx";
import { startApp } from "./start.ts";
import { AppProvider, useApp, useAppState } from "./use-app.ts";
import "./app.css";

/** The main window's root. */
export function App() {
  // The function form runs on mount rather than on every render, so the store and the poll inside
  // the app outlive re-renders.
  const [app] = useState(() => createApp(window.zova));
  // Whatever startApp returns becomes the effect's cleanup at unmount.
  useEffect(() => startApp(app), [app]);
  return (
    <AppProvider value={app}>
      <Desk />
    </AppProvider>
  );
}

function Desk() {
  const app = useApp();
  const theme = useDeskThemeState();
  const desktop = useAppState((state) => state.desktop);
  const gate = desktop?.githubGate;
  const title = useAppState((state) => state.chat?.title);
  // A missing chat and an empty title both give plain "ZOVA".
  useEffect(() => {
    document.title = title ? `${title} — ZOVA` : "ZOVA";
  }, [title]);
  return (
    <DeskThemeProvider value={theme}>
      {!desktop ? (
        <EmptyFrame />
      ) : gate?.required && !gate.satisfied ? (
        <SignInScreen
          state={desktop}
          onRepairProfile={(choice) => applied(app, app.zova.repairSettingsProfile(choice))}
          onContinue={() => applied(app, app.zova.continueWithoutSignIn())}
        />
      ) : (
        <DeskFrame desktop={desktop} />
      )}
    </DeskThemeProvider>
  );
}

/** As index.html shows it before any script has run, so that nothing moves. */
function EmptyFrame() {
  return (
    <div className="app quiet" aria-busy="true">
      <header className="titlebar">
        <div className="titlebar-start">
          <span className="ui-btn ui-btn--icon" />
          <img src="./assets/zova-mark.svg" alt="" width={18} height={18} />
          <strong>ZOVA</strong>
        </div>
      </header>
    </div>
  );
}
