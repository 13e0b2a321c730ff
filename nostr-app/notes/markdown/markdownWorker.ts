import { createMarkdownTree, type MarkdownOptions } from "./createMarkdownTree.ts";

/** Says when it begins, and then what has become of the text. */
addEventListener("message", ({ data }: MessageEvent<[text: string, options: MarkdownOptions]>) => {
  postMessage("begun");
  postMessage(createMarkdownTree(...data));
});
