/*
 * Sends one request through Node's own client and collects the whole body as text before it
 * resolves. Any status resolves, 409 with `ok` false; only a failed or cut connection or an abort
 * rejects.
 */
import * as http from "node:http";
import * as https from "node:https";
import type { Fetcher } from "./api-client.ts";

/** Asks as `fetch` does, with half of its work and without the 9 MB that it takes. */
export const fetchLocal: Fetcher = (url, { method, headers, body, signal }) =>
  new Promise((resolve, reject) => {
    // Passes on the signal's own reason, so a timeout stays recognisable as a TimeoutError.
    const fail = (error: Error) => reject(signal.aborted ? signal.reason : error);
    const { request } = url.startsWith("https:") ? https : http;
    request(url, { method, headers, signal }, (response) => {
      let text = "";
      const { statusCode: status = 0 } = response;
      response.setEncoding("utf8");
      response.on("data", (part: string) => {
        text += part;
      });
      response.on("end", () => resolve({ ok: status >= 200 && status < 300, status, text: async () => text }));
      response.on("error", fail);
    })
      .on("error", fail)
      .end(body);
  });
