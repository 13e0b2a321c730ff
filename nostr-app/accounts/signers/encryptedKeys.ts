import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import type { KeyAnswer, KeyWork } from "./encryptedKeyWork.ts";

/** The answer of a worker, so that the page stays usable meanwhile. */
function askWorker(work: KeyWork): Promise<KeyAnswer> {
  return new Promise((resolve, reject) => {
    // The build finds the worker only when its address is written here.
    const worker = new Worker(new URL("./encryptedKeyWorker.ts", import.meta.url), {
      type: "module",
      name: "encrypted keys",
    });
    worker.addEventListener("message", ({ data }: MessageEvent<KeyAnswer>) => {
      worker.terminate();
      resolve(data);
    });
    worker.addEventListener("error", (event) => {
      event.preventDefault();
      worker.terminate();
      reject(new Error("No worker can be started"));
    });
    worker.postMessage(work);
  });
}

async function askPage(work: KeyWork): Promise<KeyAnswer> {
  const { changeForm } = await fetchCode(() => import("./encryptedKeyWork.ts"));
  return changeForm(work);
}

async function changeForm(work: KeyWork): Promise<KeyAnswer> {
  return askWorker(work).catch(() => askPage(work));
}

/** A private key as a code that only the password opens. */
export async function encryptKey(key: Uint8Array, password: string): Promise<string> {
  const answer = await changeForm({ key, password });
  if ("ncryptsec" in answer) return answer.ncryptsec;
  throw new Error("The key could not be encrypted");
}

export async function decryptKey(ncryptsec: string, password: string): Promise<Uint8Array> {
  const answer = await changeForm({ ncryptsec, password });
  if ("key" in answer) return answer.key;
  const isPasswordWrong = "error" in answer && answer.error === "invalid tag";
  // The library's other messages repeat the code.
  throw new Error(lookupMessage(isPasswordWrong ? "Incorrect password" : "invalid ncryptsec"));
}
