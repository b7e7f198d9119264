// What the conversation costs, measured in its own page.

const CHUNKS = 200;
const FRAMES = 60;

/** From a piece of streamed text until it stands on the page, for each of many. */
export async function measureChunks(say: (text: string) => void): Promise<number[]> {
  const times: number[] = [];
  for (let chunk = 0; chunk < CHUNKS; chunk++) {
    const mark = `word${chunk}.`;
    const start = performance.now();
    say(`${mark}${chunk % 20 === 19 ? "\n\n" : " "}`);
    while (!log().lastElementChild!.textContent!.includes(mark)) await nextTask();
    log().getBoundingClientRect();
    times.push(performance.now() - start);
  }
  return times;
}

/** The time between frames while nothing happens. */
export function measureRest(): Promise<number[]> {
  return measureFrames(() => {});
}

/** The time between frames while the text box is typed into. */
export function measureTyping(): Promise<number[]> {
  const box = document.querySelector<HTMLTextAreaElement>(".composer__text")!;
  box.focus();
  return measureFrames(() => document.execCommand("insertText", false, "a"));
}

/** The time between frames while a hand scrolls up fast. */
export function measureScrolling(): Promise<number[]> {
  return measureFrames(() => log().scrollBy(0, -120));
}

async function measureFrames(act: () => void): Promise<number[]> {
  const times: number[] = [];
  let last = await nextFrame();
  for (let frame = 0; frame < FRAMES; frame++) {
    act();
    const now = await nextFrame();
    times.push(now - last);
    last = now;
  }
  return times;
}

const log = () => document.querySelector(".chat-log")!;

const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(() => resolve(performance.now())));

/** A timer would wait 4 ms. */
function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
