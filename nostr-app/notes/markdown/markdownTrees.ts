import type { Root } from "hast";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { createMarkdownTree, type MarkdownOptions } from "./createMarkdownTree.ts";

/** Characters. The time for a text grows with the square of its length. */
const MAX_LENGTH_ON_PAGE = 4000;
/** Its code has to come first, perhaps on a slow line. */
const START_LIMIT_MS = 30_000;
/** A phone takes seconds over an honest book chapter. The page goes on meanwhile. */
const WORK_LIMIT_MS = 5000;

const startWorker = () =>
  new Worker(new URL("./markdownWorker.ts", import.meta.url), { type: "module", name: "markdown" });

/** Gives null when it takes too long, as some texts are made to. Fails when no worker comes to begin. */
async function createTreeInWorker(text: string, options: MarkdownOptions): Promise<Root | null> {
  const worker = startWorker();
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const fail = () => reject(new Error("No worker for a long text"));
      timer = setTimeout(fail, START_LIMIT_MS);
      worker.onerror = fail;
      worker.onmessage = ({ data }: MessageEvent<Root | null | "begun">) => {
        if (data !== "begun") return resolve(data);
        clearTimeout(timer);
        timer = setTimeout(resolve, WORK_LIMIT_MS, null);
        worker.onerror = () => resolve(null);
      };
      worker.postMessage([text, options]);
    });
  } finally {
    clearTimeout(timer);
    worker.terminate();
  }
}

const longTrees = new BoundedMap<string, Root | null>({ maxSize: 30 });
const getKey = (text: string, { hasContentTokens }: MarkdownOptions) => `${hasContentTokens} ${text}`;

/** The elements of a text, null for one that is shown as it is, or nothing yet when it has to be loaded. */
export function getMarkdownTree(text: string, options: MarkdownOptions): Root | null | undefined {
  if (text.length <= MAX_LENGTH_ON_PAGE) return createMarkdownTree(text, options);
  return longTrees.get(getKey(text, options));
}

export async function loadMarkdownTree(text: string, options: MarkdownOptions): Promise<Root | null> {
  const tree = await createTreeInWorker(text, options);
  longTrees.set(getKey(text, options), tree);
  return tree;
}
