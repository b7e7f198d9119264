import { spawn } from "node:child_process";
import { readlinkSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";

/**
 * Does what a second start of Chromium does: it hands its arguments to the running one, which opens the window.
 * Said directly it takes a third of the time; where Chromium doesn't take it so, a second start really happens.
 */
export async function startSecond(
  file: string,
  profileDir: string,
  args: string[],
  env: NodeJS.ProcessEnv,
): Promise<void> {
  if (await tellRunningChromium(profileDir, [file, ...args]).catch(() => false)) return;
  const messenger = spawn(file, args, { env, stdio: "ignore" });
  await new Promise((resolve, reject) => messenger.once("spawn", resolve as () => void).once("error", reject));
}

function tellRunningChromium(profileDir: string, commandLine: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    let answer = "";
    // Through the link itself the path could be too long for a socket.
    const socket = connect(readlinkSync(join(profileDir, "SingletonSocket")), () =>
      socket.end(["START", process.cwd(), ...commandLine].join("\0")),
    );
    socket.setTimeout(1000, () => socket.destroy());
    socket.setEncoding("utf8").on("data", (chunk: string) => (answer += chunk));
    socket.on("error", () => socket.destroy()).on("close", () => resolve(answer === "ACK"));
  });
}
