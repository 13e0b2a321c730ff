import { fetchCode } from "../../services/util/fetchCode.ts";
import { loadDraftLists } from "../drafts/loadDraftLists.ts";

/**
 * The rich-text kit is large, and few visits need it. The drafts come with it: what is written without a network lies
 * there until the network is back.
 */
export async function loadComposerBody() {
  const [{ ComposerBody }] = await Promise.all([import("./ComposerBody.tsx"), fetchCode(loadDraftLists)]);
  return ComposerBody;
}
