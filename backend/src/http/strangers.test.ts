/*
 * Checks over real HTTP what the service does with senders and bodies that it must refuse, and
 * that tokens stay out of its log. ask sends raw requests to one route and gives back the status
 * and the refusal's code, which is undefined when the answer has none.
 */
import { request } from "node:http";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";

let brain: TestBrain;
beforeAll(async () => {
  brain = await startTestBrain();
});
afterAll(() => brain.stop());

/** Node's fetch can't name another host. */
function ask(headers: Record<string, string>, body = ""): Promise<{ status: number | undefined; code: string }> {
  return new Promise((resolve, reject) => {
    const outgoing = request(`${brain.baseUrl}/api/chats`, { method: body ? "POST" : "GET", headers }, (response) => {
      let text = "";
      response.on("data", (chunk) => {
        text += chunk;
      });
      response.on("end", () => resolve({ status: response.statusCode, code: JSON.parse(text).code }));
    });
    outgoing.on("error", reject);
    outgoing.end(body);
  });
}

it("gives nothing to web pages and foreign names, even with the right token", async () => {
  const authorization = `Bearer ${brain.token}`;
  expect(await ask({ authorization, origin: "https://example.com" })).toEqual({
    status: 403,
    code: "local.origin_refused",
  });
  // Even a page of the same origin is refused: the header's presence is enough, whatever it says.
  expect(await ask({ authorization, "sec-fetch-site": "same-origin" })).toMatchObject({ status: 403 });
  expect(await ask({ authorization, host: "attacker.example:4000" })).toEqual({
    status: 403,
    code: "local.host_refused",
  });
  // The same token without those headers works, so the refusals above are owed to the headers
  // alone.
  expect(await ask({ authorization })).toMatchObject({ status: 200 });
});

it("refuses a body that is too large, and reads none of a stranger", async () => {
  // Two mebibytes, against the server's usual limit of one. The text is plain ASCII, so its length
  // in characters is also its length in bytes.
  const body = JSON.stringify({ workspacePath: "x".repeat(2 * 1024 * 1024) });
  const json = { "content-type": "application/json", "content-length": String(body.length) };
  expect(await ask({ ...json, authorization: `Bearer ${brain.token}` }, body)).toEqual({
    status: 413,
    code: "request.too_large",
  });
  // The headers announce the full two mebibytes, but only ten bytes are sent. A server that waited
  // for the body before checking the sender would never answer.
  expect(await ask(json, "{}".padEnd(10))).toMatchObject({ status: 401 });
});

it("writes no token into its log", async () => {
  // Whether this call succeeds doesn't matter, only what it leaves in the log.
  await brain.operator.createChat({ workspacePath: `/nowhere/${brain.token}` }).catch(() => {});
  await fetch(`${brain.baseUrl}/api/${brain.token}`, { headers: { authorization: `Bearer ${brain.token}` } });
  // An empty log would make the two checks below pass without proving anything.
  expect(brain.log.length).toBeGreaterThan(0);
  expect(brain.log.join("")).not.toContain(brain.token);
  expect(brain.log.join("")).not.toContain(brain.agentToken);
});
