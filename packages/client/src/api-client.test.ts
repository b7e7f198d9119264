/*
 * Runs the client against a scripted `fetch` and checks both the requests it makes and what the
 * caller gets back. The cases cover how input is spread over path, query and body, when a request
 * is sent again after the brain moved, and the refusal to contact another machine.
 */
import { expect, it, vi } from "vitest";
import { ZovaApiClient } from "./api-client.ts";

const base = "http://127.0.0.1:4000";
const chat = { id: "c1" };

/**
 * Each call uses up one reply in order: a `Response` is returned, anything else is thrown.
 */
function answers(...replies: (Response | Error)[]) {
  return vi.fn<typeof fetch>(async () => {
    const reply = replies.shift();
    if (reply instanceof Response) return reply;
    throw reply;
  });
}
/**
 * Builds a fresh response each time, since a body can be read only once.
 */
const refusal = () => Response.json({ code: "authentication_required", message: "No." }, { status: 401 });

it("puts path, query and body where the row says", async () => {
  const fetcher = answers(Response.json(chat), Response.json({ tasks: [] }), Response.json(chat));
  const client = new ZovaApiClient(`${base}/`, fetcher, "token");
  expect(await client.getChat("a/b")).toEqual(chat);
  expect(await client.listTasks({ chatId: "x&y" })).toEqual([]);
  await client.updateChat({ chatId: "c1", title: "New" });
  // The slash in `a/b` is encoded so that it stays one path segment, and `chatId` is missing from
  // the PATCH body because the path already took it.
  expect(fetcher.mock.calls.map(([url, init]) => [url, init?.method, init?.body])).toEqual([
    [`${base}/api/chats/a%2Fb`, "GET", undefined],
    [`${base}/api/tasks?chatId=x%26y`, "GET", undefined],
    [`${base}/api/chats/c1`, "PATCH", '{"title":"New"}'],
  ]);
  expect(Object.hasOwn(client, "getChat")).toBe(true);
});

it("follows the brain to its new place, and sends again only what may arrive twice", async () => {
  const rebase = () => ({ baseUrl: "http://127.0.0.1:5000", apiToken: "new" });
  const lost = new TypeError("fetch failed");
  // The first update uses the refusal and the chat, the second only one `lost`, and the creation
  // uses the other `lost` and the last chat.
  const fetcher = answers(refusal(), Response.json(chat), lost, lost, Response.json(chat));
  const client = new ZovaApiClient(base, fetcher, "old", undefined, rebase);
  expect(await client.updateChat({ chatId: "c1", title: "After a refusal" })).toEqual(chat);
  await expect(client.updateChat({ chatId: "c1", title: "Lost" })).rejects.toBe(lost);
  expect(await client.createChat({ workspacePath: "/" })).toEqual(chat);
  // Calls 3 and 4 are the two tries of `createChat`. Equal bodies mean that the second try carries
  // the same `requestId`, by which a repeat can be recognised.
  const [first, second] = fetcher.mock.calls.slice(3).map(([url, init]) => `${url} ${init?.body}`);
  expect(second).toBe(first);
  expect(first).toMatch(/^http:\/\/127.0.0.1:5000\/api\/chats .*requestId/);
});

it("gives up when nothing moved, and tells what the brain said", async () => {
  const client = new ZovaApiClient(base, answers(refusal()), "old", undefined, () => undefined);
  await expect(client.getFleet()).rejects.toMatchObject({
    status: 401,
    code: "authentication_required",
    message: "No.",
  });
});

it("sends no token to another machine", async () => {
  // With no replies scripted, the rejection has to come from the address check, before `fetch` is
  // reached.
  const fetcher = answers();
  await expect(new ZovaApiClient("http://example.com", fetcher, "token").getFleet()).rejects.toThrow("no token");
  expect(fetcher).not.toHaveBeenCalled();
});
