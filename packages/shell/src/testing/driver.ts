// biome-ignore-all lint/performance/useDomNodeTextContent: what a person sees is what counts here.
import { writeFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { Session } from "../chromium-pipe.ts";
import { keyEvents } from "./keys.ts";

/** Handles a window's page as a person does: with real mouse and key events. */
export interface Driver {
  /** The value of an expression, or of a function that runs in the page; promises are awaited. */
  evaluate<T = unknown>(expression: string): Promise<T>;
  evaluate<T, A extends unknown[]>(run: (...args: A) => T, ...args: A): Promise<Awaited<T>>;
  /** Until an element matches the selector, or the expression or function is true. Answers nothing; fails after `ms`. */
  waitFor(what: string | (() => unknown), ms?: number): Promise<void>;
  /** Waits until the element can be clicked. With a text: the first match that shows it, or is labelled so. */
  click(selector: string, text?: string): Promise<void>;
  /** Types where the focus is. */
  type(text: string): Promise<void>;
  /** "Enter", "Escape", "a", "Control+Shift+P" … */
  press(keys: string): Promise<void>;
  /** What the element shows, the whole page by default. */
  text(selector?: string): Promise<string>;
  screenshot(path: string): Promise<void>;
  /** Presses the window's own close button: the program may ask first. */
  closeWindow(): Promise<void>;
}

const LIMIT_MS = 15_000;
const LOOK_EVERY_MS = 20;

export function drive(page: () => Session | undefined): Driver {
  const session = (): Session => {
    const current = page();
    if (!current) throw new Error("The window has no page now.");
    return current;
  };

  const run = async (expression: string): Promise<unknown> => {
    const { result, exceptionDetails } = await session().send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  };

  const evaluate = (what: string | ((...args: never[]) => unknown), ...args: unknown[]): Promise<never> =>
    run(typeof what === "string" ? what : `(${what})(...${JSON.stringify(args)})`) as Promise<never>;

  /** Asks again until there is an answer; a page that reloads meanwhile is asked anew. */
  const poll = async <T>(question: string, ms: number, complaint: () => string): Promise<T> => {
    const end = Date.now() + ms;
    let fault: unknown;
    while (Date.now() < end) {
      try {
        const answer = await run(question);
        if (answer) return answer as T;
      } catch (error) {
        fault = error;
      }
      await sleep(LOOK_EVERY_MS);
    }
    const shown = await run("document.body?.innerText.slice(0, 500)").catch(() => "nothing");
    throw new Error(`${complaint()}${fault ? ` (${fault})` : ""}. The page shows:\n${shown}`);
  };

  const mouse = (type: "mouseMoved" | "mousePressed" | "mouseReleased", place: { x: number; y: number }) =>
    session().send("Input.dispatchMouseEvent", {
      type,
      ...place,
      ...(type !== "mouseMoved" && { button: "left" as const, clickCount: 1 }),
    });

  return {
    evaluate,
    async waitFor(what, ms = LIMIT_MS) {
      const question = typeof what === "string" ? `(${isThere})(${JSON.stringify(what)})` : `(${what})()`;
      await poll(question, ms, () => `Waited ${ms} ms in vain for ${what}`);
    },
    async click(selector, text) {
      const question = `(${placeToClick})(${JSON.stringify(selector)}, ${JSON.stringify(text)})`;
      const name = text === undefined ? selector : `${selector} "${text}"`;
      const place = await poll<{ x: number; y: number }>(question, LIMIT_MS, () => `There is no ${name} to click`);
      await mouse("mouseMoved", place);
      await mouse("mousePressed", place);
      await mouse("mouseReleased", place);
    },
    async type(text) {
      for (const character of text)
        for (const event of keyEvents(character)) await session().send("Input.dispatchKeyEvent", event);
    },
    async press(keys) {
      for (const event of keyEvents(keys)) await session().send("Input.dispatchKeyEvent", event);
    },
    text: (selector = "body") =>
      evaluate((at: string) => document.querySelector<HTMLElement>(at)?.innerText ?? "", selector),
    async screenshot(path) {
      const { data } = await session().send("Page.captureScreenshot", { format: "png" });
      await writeFile(path, Buffer.from(data, "base64"));
    },
    closeWindow: () => session().send("Page.close"),
  };
}

/** Runs in the page. "main.chat" can be both: a selector, or an expression. */
function isThere(what: string): unknown {
  try {
    if (document.querySelector(what)) return true;
  } catch {
    // No selector.
  }
  try {
    // biome-ignore lint/security/noGlobalEval: an expression of the test itself
    return Boolean(globalThis.eval(what));
  } catch {
    return false;
  }
}

/** Runs in the page: the middle of the element, when it is shown, enabled, at rest and uncovered. */
async function placeToClick(selector: string, text?: string): Promise<{ x: number; y: number } | null> {
  const shows = (element: HTMLElement): boolean =>
    text === undefined || (element.ariaLabel ?? element.innerText).includes(text) || element.innerText.includes(text);
  const element = [...document.querySelectorAll<HTMLElement>(selector)].find(
    (candidate) => candidate.checkVisibility({ visibilityProperty: true }) && shows(candidate),
  );
  if (!element || element.matches(":disabled")) return null;
  element.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
  const before = element.getBoundingClientRect();
  await new Promise((resolve) => setTimeout(resolve, 20));
  const { x, y, width, height } = element.getBoundingClientRect();
  if (before.x !== x || before.y !== y || width === 0 || height === 0) return null;
  const place = { x: x + width / 2, y: y + height / 2 };
  const hit = document.elementFromPoint(place.x, place.y);
  return hit && (element.contains(hit) || hit.contains(element)) ? place : null;
}
