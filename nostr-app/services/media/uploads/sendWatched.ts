import { NoUploadAnswerError } from "../../util/uploadErrors.ts";
import { checkAborted, createAbortError, type UploadWatcher } from "./uploadRequests.ts";

interface WatchedRequest {
  method: "POST" | "PUT";
  headers: Record<string, string>;
  body: File | FormData;
}

/** The same as `fetch`, which doesn't tell how much is sent. */
export function sendWatched(
  url: string,
  { method, headers, body }: WatchedRequest,
  { onProgress, signal }: UploadWatcher,
): Promise<Response> {
  return new Promise((resolve, reject) => {
    checkAborted(signal);
    const request = new XMLHttpRequest();
    const abort = () => request.abort();
    request.open(method, url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable) onProgress(Math.round((loaded / total) * 100));
    };
    request.onload = () => {
      const { status, statusText, responseText } = request;
      const reason = request.getResponseHeader("x-reason");
      resolve(
        new Response(responseText || null, {
          status,
          statusText,
          headers: reason ? { "x-reason": reason } : {},
        }),
      );
    };
    request.onerror = () => reject(new NoUploadAnswerError());
    request.onabort = () => reject(createAbortError());
    request.onloadend = () => signal?.removeEventListener("abort", abort);
    signal?.addEventListener("abort", abort);
    request.send(body);
  });
}
