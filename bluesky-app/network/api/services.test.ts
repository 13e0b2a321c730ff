/*
 * Checks the calls that go straight to the video and GIF services and, where needed, the token
 * fetched for them first. Each test makes a connected `api` with two recorded sides: `sent` holds
 * requests to the data server and `direct` those to the outside services. The clock is faked, so
 * expiry times can be compared exactly and long waits pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { GIF_CLIENT_KEY, GIF_SERVICE_URL, VIDEO_SERVICE_DID, VIDEO_SERVICE_URL } from "../../core/config.ts";
import { ApiError } from "../api.ts";
import { json, type SentRequest, stubNetwork } from "../auth/testKit.ts";
import type { VideoApi } from "../videoUtils.ts";
import { ANA, connect } from "./testKit.ts";

const NOW_SECONDS = 1_700_000_000;
// The extra 999 ms show that expiry counts from whole seconds rounded down: rounding up would give
// 1,700,001,801 for the half-hour token instead of 1,700,001,800.
beforeEach(() => void vi.useFakeTimers({ now: NOW_SECONDS * 1000 + 999 }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The data server hands out tokens; `answer` stands for the services that are called directly. */
function connectServices(answer: (request: SentRequest) => Response) {
  return { direct: stubNetwork(answer), ...connect(() => json({ token: "service-token" })) };
}

test("a video goes up with a token for the data server, made out for half an hour", async () => {
  const { api, sent, direct } = connectServices(() => json({ jobId: "job", state: "JOB_STATE_CREATED" }));
  const file = new File(["film"], "cat & dog.mp4", { type: "video/mp4" });
  // The assignment is a check at compile time that the API still fits what the video code expects.
  const uploader: VideoApi = api;
  expect(await uploader.uploadVideoBlob(file)).toMatchObject({ jobId: "job" });
  expect(Object.fromEntries(sent[0]?.query ?? [])).toEqual({
    aud: "did:web:pds.example.com",
    lxm: "com.atproto.repo.uploadBlob",
    exp: String(NOW_SECONDS + 1800),
  });
  const [upload] = direct;
  expect(upload).toMatchObject({
    method: "POST",
    url: `${VIDEO_SERVICE_URL}/xrpc/app.bsky.video.uploadVideo`,
  });
  // The ampersand and spaces in the name show that it is escaped: unescaped, the query would break
  // apart at `&`.
  expect(Object.fromEntries(upload?.query ?? [])).toEqual({ did: ANA, name: "cat & dog.mp4" });
  expect(upload?.headers.get("authorization")).toBe("Bearer service-token");
  expect(upload?.headers.get("content-type")).toBe("video/mp4");
});

test("a video that the service already holds goes on with its first job", async () => {
  // The answers are used up in order. A 409 that names a job counts as success, and one without a
  // job has nothing to go on with, so it rejects.
  const answers = [
    json({ error: "already_exists", jobId: "first" }, 409),
    json({ error: "already_exists" }, 409),
  ];
  const { api } = connectServices(() => answers.shift() ?? json({}));
  const file = new File(["film"], "cat.mp4", { type: "video/mp4" });
  expect(await api.uploadVideoBlob(file)).toMatchObject({ jobId: "first" });
  await expect(api.uploadVideoBlob(file)).rejects.toBeInstanceOf(ApiError);
});

test("limits need a token for the video service; the state of a job needs none", async () => {
  // One answer serves both calls: the limits are read from its top level, while the job's state is
  // unwrapped from `jobStatus`.
  const { api, sent, direct } = connectServices(() => json({ canUpload: true, jobStatus: { jobId: "job" } }));
  expect(await api.getVideoUploadLimits()).toMatchObject({ canUpload: true });
  expect(await api.getVideoJobStatus("job")).toEqual({ jobId: "job" });
  expect(Object.fromEntries(sent[0]?.query ?? [])).toEqual({
    aud: VIDEO_SERVICE_DID,
    lxm: "app.bsky.video.getUploadLimits",
    exp: String(NOW_SECONDS + 60),
  });
  // `Headers.get` gives null for a header that was not sent.
  expect(direct.map(({ headers }) => headers.get("authorization"))).toEqual(["Bearer service-token", null]);
});

test("GIF searches send only what was asked for", async () => {
  const { api, direct } = connectServices(() => json({ results: [], next: "" }));
  await api.searchGifs("cat", { cursor: "24" });
  await api.getFeaturedGifs({ limit: 8 });
  // The first search gets the default limit of 30 and its cursor goes out as `pos`. The second has
  // neither `q` nor `pos`, not even empty ones.
  expect(direct.map(({ url, query }) => `${url}?${query}`)).toEqual([
    `${GIF_SERVICE_URL}/klipy/v2/search?client_key=${GIF_CLIENT_KEY}&limit=30&contentfilter=low&q=cat&pos=24`,
    `${GIF_SERVICE_URL}/klipy/v2/featured?client_key=${GIF_CLIENT_KEY}&limit=8&contentfilter=low`,
  ]);
});

test("a caller's own credentials replace the token, whatever the letter case", async () => {
  const { api, direct } = connectServices(() => json({}));
  await api.serviceRequest("https://service.example.com/x", {
    token: "t",
    headers: { authorization: "Own" },
  });
  expect(direct[0]?.headers.get("authorization")).toBe("Own");
});

test("a service that never answers is given up; a video may take as long as it needs", async () => {
  // A promise that never settles leaves the time limits as the one thing that can end a request.
  stubNetwork(() => new Promise(() => {}));
  const { api } = connect(() => json({ token: "service-token" }));
  const ended: string[] = [];
  const watch = (name: string, request: Promise<unknown>) =>
    void request.catch((error: Error) => ended.push(`${name}: ${error.name}`));
  watch("search", api.searchGifs("cat"));
  // A caller's own signal is added to the time limit and does not replace it: this one never
  // aborts, yet the request still times out.
  watch("job", api.getVideoJobStatus("job", { signal: new AbortController().signal }));
  watch("upload", api.uploadVideoBlob(new File(["film"], "cat.mp4", { type: "video/mp4" })));
  await vi.advanceTimersByTimeAsync(29_000);
  expect(ended).toEqual([]);
  // After 629 seconds in all, both short requests have ended and the upload is still waiting.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(ended).toEqual(["search: TimeoutError", "job: TimeoutError"]);
});
