/*
 * Asks for a directory through the desktop portal and falls back to zenity when there is no bus or
 * the portal call fails. A person's no in the portal is an answer, so it returns null and opens no
 * second dialog. The portal replies by a signal, which a random token ties to its question.
 */
import { randomUUID } from "node:crypto";
import { fileURLToPath } from "node:url";
import { runZenity } from "./run-zenity.ts";
import { type SessionBus, unwrap } from "./session-bus.ts";

const PORTAL = {
  destination: "org.freedesktop.portal.Desktop",
  path: "/org/freedesktop/portal/desktop",
  interface: "org.freedesktop.portal.FileChooser",
};

export interface DirectoryQuestion {
  title: string;
  startIn?: string;
}

/** The chosen directory, null when the person chose none, or "unavailable". */
export async function pickDirectory(
  question: DirectoryQuestion,
  connecting: Promise<SessionBus | null>,
): Promise<string | null | "unavailable"> {
  const bus = await connecting;
  if (bus) {
    const answer = await askPortal(bus, question).catch(() => "unavailable" as const);
    if (answer !== "unavailable") return answer;
  }
  // Exactly one slash ends the path, so that zenity opens inside the folder: "/srv/music" and
  // "/srv/music//" both become "/srv/music/".
  const startIn = question.startIn ? [`--filename=${question.startIn.replace(/\/*$/, "/")}`] : [];
  const answer = await runZenity(["--file-selection", "--directory", `--title=${question.title}`, ...startIn]);
  if (!answer) return "unavailable";
  return answer.accepted ? answer.text : null;
}

function askPortal(bus: SessionBus, { title, startIn }: DirectoryQuestion): Promise<string | null> {
  // The token becomes the last part of the request's object path, where dashes aren't allowed.
  const token = `zova_${randomUUID().replaceAll("-", "")}`;
  const options = {
    handle_token: bus.variant("s", token),
    directory: bus.variant("b", true),
    ...(startIn && { current_folder: bus.variant("ay", Buffer.from(`${startIn}\0`)) }),
  };
  return new Promise((resolve, reject) => {
    // Heard before the call is made, because the answer may come before the call returns.
    const stopListening = bus.onSignal("org.freedesktop.portal.Request", "Response", ([code, results], path) => {
      // Every portal answer on this signal arrives here; the path's ending tells whether it
      // belongs to this question.
      if (!path.endsWith(`/${token}`)) return;
      stopListening();
      // A code other than 0, or a list without an address, counts as no choice and gives null.
      const [uri] = (unwrap((results as Record<string, unknown>).uris) ?? []) as string[];
      resolve(code === 0 && uri ? fileURLToPath(uri) : null);
    });
    bus.call(PORTAL, "OpenFile", "ssa{sv}", "", title, options).catch(reject);
  });
}
