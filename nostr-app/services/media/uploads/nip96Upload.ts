import { isObject, parseJson } from "../../settings/formats.ts";
import { BoundedMap } from "../../util/boundedMap.ts";
import { readText } from "../../util/readText.ts";
import { simplifyUrl, toHttpUrl } from "../../util/urlTests.ts";
import { readTags, UPLOAD_DESCRIPTION } from "./blossomUpload.ts";
import { sendWatched } from "./sendWatched.ts";
import {
  ask,
  checkAborted,
  checkFileUrl,
  PATIENT_TIME_LIMIT_MS,
  type UploadedFile,
  type UploadWatcher,
} from "./uploadRequests.ts";

/** Where each service takes files, by the service's own address. */
const nip96ServiceUploadUrlMap = new BoundedMap<string, string>({ maxSize: 50 });

async function findUploadUrl(service: string, signal?: AbortSignal): Promise<string> {
  const known = nip96ServiceUploadUrlMap.get(service);
  if (known) return known;
  const address = `${service}/.well-known/nostr/nip96.json`;
  const response = await ask(address, {}, { signal, timeLimitMs: PATIENT_TIME_LIMIT_MS });
  const description: unknown = response.ok ? await response.json().catch(() => undefined) : undefined;
  const uploadUrl = readText(description, "api_url");
  if (!uploadUrl || !toHttpUrl(uploadUrl)) {
    throw new Error(`${simplifyUrl(service)} does not work, please try another service in your settings`);
  }
  nip96ServiceUploadUrlMap.set(service, uploadUrl);
  return uploadUrl;
}

interface Nip96Upload extends UploadWatcher {
  service: string;
  signHttpAuth: (url: string, method: string, content: string) => Promise<string>;
}

export async function uploadByNip96(
  file: File,
  { service, signHttpAuth, ...watcher }: Nip96Upload,
): Promise<UploadedFile> {
  const { signal } = watcher;
  checkAborted(signal);
  const url = await findUploadUrl(service, signal);
  checkAborted(signal);
  const form = new FormData();
  form.append("file", file);
  const authorization = await signHttpAuth(url, "POST", UPLOAD_DESCRIPTION);
  checkAborted(signal);
  const request = { method: "POST", headers: { Authorization: authorization }, body: form } as const;
  const response = await sendWatched(url, request, watcher);
  const { status, statusText } = response;
  const body = parseJson(await response.text());

  if (status < 200 || status > 299) {
    const message = readText(body, "message");
    throw new Error([[status, statusText].filter(Boolean).join(" "), message].filter(Boolean).join(": "));
  }
  const description = isObject(body) && isObject(body.nip94_event) ? body.nip94_event : {};
  const tags = readTags(description.tags ?? []);
  if (!tags) throw new Error("The answer of the media server can't be read");
  return { url: checkFileUrl(tags.find(([name]) => name === "url")?.[1]), tags };
}
