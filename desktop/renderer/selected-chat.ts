import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import type { StreamQuery, ZovaBridge } from "../shared/requests.ts";

// The main process reads only for the chat that it works on. A view asks as soon as its chat is shown, so its first
// question waits until the main process has taken up that chat; it would come back empty otherwise.
let taken: Promise<unknown> = Promise.resolve();

export function selectChat(zova: Pick<ZovaBridge, "selectChat">, chatId: string | null): Promise<void> {
  const choice = zova.selectChat(chatId);
  taken = choice.catch(() => {});
  return choice;
}

export async function readStream(query: StreamQuery): Promise<StreamChunk[]> {
  await taken;
  return window.zova.streams(query);
}
