/*
 * Asks the video and GIF services by plain fetch, with no part for the account's session in those
 * requests. One helper builds the address and headers, limits the wait and turns an answer with an
 * error status into an ApiError; the video and GIF operations are thin layers over it. Upload
 * limits and uploads first get a token through the session's own client and then send it as a
 * bearer token, while job status and GIFs are asked for without one. Nothing is kept between
 * calls, so each of those two operations gets a new token.
 */
import type { AppBskyVideoGetUploadLimits } from "@atcute/bluesky";
import { GIF_CLIENT_KEY, GIF_SERVICE_URL, VIDEO_SERVICE_DID, VIDEO_SERVICE_URL } from "../../core/config.ts";
import { buildQueryString, now, withTimeout } from "../../core/utils.ts";
import type { GifObject, Wire } from "../../core/wire.ts";
import type { VideoJobStatus } from "../videoUtils.ts";
import { type ApiResponse, attachData, onlySet, type XrpcClient } from "./core.ts";
import { ApiError, type ErrorBody, markUnanswered } from "./failures.ts";

const UPLOAD_TOKEN_LIFE_SECONDS = 1800;
const TOKEN_LIFE_SECONDS = 60;
const ANSWER_PATIENCE_MS = 30_000;

interface Abortable {
  signal?: AbortSignal | null;
}
export interface ServiceRequestOptions extends Abortable {
  token?: string;
  method?: string;
  query?: object;
  body?: BodyInit | null;
  headers?: Record<string, string>;
}
export type VideoUploadLimits = Wire<AppBskyVideoGetUploadLimits.$output>;
export interface GifPage {
  results: GifObject[];
  next?: string;
}

/** Whether the picker can read it; one that is malformed is left out alone. */
function isGif(value: unknown): value is GifObject {
  // Object() turns null and undefined into an empty object, so that reading the member can't
  // throw; such an item is then refused for having no formats.
  const formats: unknown = Object(value).media_formats;
  // Sizes may be missing: a format without dims falls back to an empty array and passes. A dims of
  // 7 is no array, so it refuses the whole GIF.
  return (
    typeof formats === "object" &&
    formats !== null &&
    Object.values(formats).every((format) => Array.isArray(format?.dims ?? []))
  );
}

const nowSeconds = () => Math.floor(now() / 1000);

/** Services that are called directly, without the account's session. */
export function createServiceOperations(xrpc: XrpcClient) {
  async function serviceRequest<Data = unknown>(
    url: string,
    { token, method = "GET", query, body = null, headers = {}, signal = null }: ServiceRequestOptions = {},
  ): Promise<ApiResponse<Data>> {
    const allHeaders = new Headers(token ? { Authorization: `Bearer ${token}` } : {});
    // These are set after the token, and set() replaces a header whatever the case of its name, so
    // a caller's own Authorization wins.
    for (const [name, value] of Object.entries(headers)) allHeaders.set(name, value);
    const address = query ? `${url}?${buildQueryString(query)}` : url;
    // The JSON is read for error statuses too, as the ApiError below carries it. Reading it in
    // here also puts a body that can't be parsed on the same path as a failed fetch.
    const ask = async (ownSignal: AbortSignal | null) => {
      const response = await fetch(address, { method, headers: allHeaders, body, signal: ownSignal });
      return attachData(response, (await response.json()) as Data);
    };
    let answer: ApiResponse<Data>;
    try {
      // What is sent along, such as a video, takes as long as the connection needs.
      answer = body
        ? await ask(signal)
        : await withTimeout((limit) => ask(signal ?? limit), ANSWER_PATIENCE_MS);
    } catch (error) {
      // A caller who aborted knows why there is no answer, so only other failures are marked.
      if (!signal?.aborted) markUnanswered(error);
      throw error;
    }
    // This stands outside the try: an error status is an answer, so it must not be marked as
    // unanswered.
    if (!answer.ok) throw new ApiError(answer);
    return answer;
  }

  /** A token that lets one service call one method for the user, for a short time. */
  async function getServiceAuthToken({
    aud,
    lxm,
    exp = nowSeconds() + TOKEN_LIFE_SECONDS,
    signal = null,
  }: { aud: string; lxm: string; exp?: number } & Abortable): Promise<string> {
    // The default expiry is worked out anew for each call, in whole seconds: asked for at 1,000,
    // the token ends at 1,060.
    const options = { query: { aud, lxm, exp }, signal };
    return (await xrpc.request<{ token: string }>("com.atproto.server.getServiceAuth", options)).data.token;
  }

  async function _gifServiceRequest(
    path: string,
    {
      query = "",
      limit,
      cursor,
      signal = null,
    }: { query?: string; limit: number; cursor?: string | null } & Abortable,
  ): Promise<GifPage> {
    const parameters = {
      client_key: GIF_CLIENT_KEY,
      limit,
      contentfilter: "low",
      ...onlySet({ q: query, pos: cursor }),
    };
    const url = `${GIF_SERVICE_URL}/klipy/v2/${path}`;
    const { data } = await serviceRequest<GifPage>(url, { query: parameters, signal });
    // The declared type doesn't bind the service, so the list is checked here. Without an array
    // the page has empty results, and the other members, such as next, are kept.
    const results: unknown = data?.results;
    return { ...data, results: Array.isArray(results) ? results.filter(isGif) : [] };
  }

  return {
    serviceRequest,
    getServiceAuthToken,

    async getVideoUploadLimits({ signal = null }: Abortable = {}): Promise<VideoUploadLimits> {
      const lxm = "app.bsky.video.getUploadLimits";
      // The same lxm goes into the token and the address below, so the token is for the very
      // method that is called.
      const token = await getServiceAuthToken({ aud: VIDEO_SERVICE_DID, lxm, signal });
      return (await serviceRequest<VideoUploadLimits>(`${VIDEO_SERVICE_URL}/xrpc/${lxm}`, { token, signal }))
        .data;
    },

    async uploadVideoBlob(file: File, { signal = null }: Abortable = {}): Promise<VideoJobStatus> {
      const token = await getServiceAuthToken({
        aud: `did:web:${new URL(xrpc.session.serviceEndpoint).hostname}`,
        lxm: "com.atproto.repo.uploadBlob",
        exp: nowSeconds() + UPLOAD_TOKEN_LIFE_SECONDS,
        signal,
      });
      try {
        const url = `${VIDEO_SERVICE_URL}/xrpc/app.bsky.video.uploadVideo`;
        const { data } = await serviceRequest<VideoJobStatus>(url, {
          method: "POST",
          token,
          query: { did: xrpc.session.did, name: file.name },
          headers: { "Content-Type": file.type },
          body: file,
          signal,
        });
        return data;
      } catch (error) {
        // The service already holds this video and answers with the status of its first upload, which goes on.
        if (error instanceof ApiError && error.data?.error === "already_exists" && error.data.jobId) {
          // Callers get the same shape as from a new upload. Without a jobId there would be
          // nothing to ask the status of, so that case is thrown on.
          return error.data as ErrorBody & VideoJobStatus;
        }
        throw error;
      }
    },

    async getVideoJobStatus(jobId: string, { signal = null }: Abortable = {}): Promise<VideoJobStatus> {
      const url = `${VIDEO_SERVICE_URL}/xrpc/app.bsky.video.getJobStatus`;
      return (await serviceRequest<{ jobStatus: VideoJobStatus }>(url, { query: { jobId }, signal })).data
        .jobStatus;
    },
    _gifServiceRequest,
    searchGifs(
      query: string,
      { limit = 30, cursor = "", signal = null }: { limit?: number; cursor?: string | null } & Abortable = {},
    ): Promise<GifPage> {
      return _gifServiceRequest("search", { query, limit, cursor, signal });
    },
    getFeaturedGifs({
      limit = 30,
      cursor = "",
      signal = null,
    }: { limit?: number; cursor?: string | null } & Abortable = {}): Promise<GifPage> {
      return _gifServiceRequest("featured", { limit, cursor, signal });
    },
  };
}
