/*
 * Runs `fetchLocal` against a real server on the loopback address, whose paths choose how it
 * behaves: it echoes the request, refuses, breaks off or stays silent. The tests check that a
 * refusal is still an answer, while a broken, late or impossible connection rejects.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { fetchLocal } from "./fetch-local.ts";

const server = createServer(async (request, response) => {
  if (request.url === "/never") return;
  if (request.url === "/half")
    return void response.writeHead(200, { "content-length": 9 }).write("half", () => response.destroy());
  let body = "";
  for await (const part of request.setEncoding("utf8")) body += part;
  response.statusCode = request.url === "/refused" ? 409 : 200;
  response.end(`${request.method} ${request.headers.authorization} ${body}`);
});
let base: string;
beforeAll(async () => {
  // Port 0 lets the system pick a free one, which is read back for `base`.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.closeAllConnections());

/**
 * The "ö" takes two bytes in UTF-8, so the echo also shows that text survives both directions.
 */
const ask = (path: string, signal = AbortSignal.timeout(5000), method = "POST") =>
  fetchLocal(base + path, { method, headers: { authorization: "me" }, body: "wörds", redirect: "error", signal });

test("an answer comes with its status and its whole text", async () => {
  const [good, refused] = await Promise.all([ask("/"), ask("/refused")]);
  expect([good.ok, good.status, await good.text()]).toEqual([true, 200, "POST me wörds"]);
  expect([refused.ok, refused.status]).toEqual([false, 409]);
});

test("what ends too early or comes too late is a failure, and its name tells which", async () => {
  await expect(ask("/half")).rejects.toThrow("aborted");
  await expect(ask("/never", AbortSignal.timeout(50))).rejects.toMatchObject({ name: "TimeoutError" });
  server.closeAllConnections();
  await expect(
    fetchLocal("http://127.0.0.1:1", {
      method: "GET",
      headers: {},
      redirect: "error",
      signal: AbortSignal.timeout(5000),
    }),
  ).rejects.toThrow("ECONNREFUSED");
});
