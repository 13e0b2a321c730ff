import { vi } from "vitest";

export interface TestRequest {
  method: string;
  url: URL;
  token: string | null;
  headers: Headers;
  body: unknown;
}

type TestAnswer = object | string | null | undefined;

/**
 * Answers every request with JSON, with the response that is given, or with 404 when there is nothing. Tells what was
 * asked.
 */
export function stubServer(
  answer: (request: TestRequest) => TestAnswer | Promise<TestAnswer>,
): TestRequest[] {
  const requests: TestRequest[] = [];
  vi.stubGlobal("fetch", async (address: string | URL, init: RequestInit = {}) => {
    const headers = new Headers(init.headers);
    const request: TestRequest = {
      method: init.method ?? "GET",
      url: new URL(address),
      token: headers.get("Authorization")?.replace("Bearer ", "") ?? null,
      headers,
      body: typeof init.body === "string" ? JSON.parse(init.body) : init.body,
    };
    requests.push(request);
    const given = await answer(request);
    if (given instanceof Response) return given;
    return given == null
      ? Response.json({ error: "Record not found" }, { status: 404 })
      : Response.json(given);
  });
  return requests;
}

/** What was asked, as "GET a.example/api/v1/…". */
export function describeRequests(requests: TestRequest[]): string[] {
  return requests.map(({ method, url }) => `${method} ${url.host}${url.pathname}${url.search}`);
}
