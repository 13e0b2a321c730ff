/*
 * Edits the user's profile event by reading its JSON content, letting the caller change it, and
 * publishing the result. `clientService.changeOwnEvent` is given the two steps: `change` makes a
 * draft from the present event, and `save` publishes it and updates the profile shown.
 */
import { Metadata } from "nostr-tools/kinds";
import { lookupMessage } from "../i18n/lookupMessage.ts";
import { createProfileDraftEvent } from "../services/events/listDrafts.ts";
import { isObject, parseJson } from "../services/settings/formats.ts";
import { clientService } from "../services/singletons.ts";
import type { NostrValue } from "./contexts/NostrContext.ts";
import { guardAccount } from "./guardAccount.ts";

export type ProfileContent = Record<string, unknown>;

function readContent(text: string): ProfileContent {
  // No profile or a blank one counts as an empty object. Other text that isn't a JSON object
  // throws, because going on from an empty object would drop what the profile holds.
  if (!text.trim()) return {};
  const content = parseJson(text);
  if (!isObject(content)) throw new Error(lookupMessage("Your present profile can't be read"));
  return content;
}

/**
 * Changes the newest profile that there is. The change gives the whole content, with everything that other clients
 * have put into it, or nothing when it is as wanted.
 */
export async function changeOwnProfile(
  {
    pubkey,
    publish,
    followAccount,
    updateProfileEvent,
  }: Pick<NostrValue, "pubkey" | "publish" | "followAccount" | "updateProfileEvent">,
  change: (content: ProfileContent) => ProfileContent | undefined,
): Promise<void> {
  if (!pubkey) throw new Error(lookupMessage("You need to login first"));
  // Made before the first wait, so that it covers an account switch during the whole change.
  const checkAccount = guardAccount(followAccount);
  await clientService.changeOwnEvent({
    pubkey,
    kind: Metadata,
    change(event) {
      const content = change(readContent(event?.content ?? ""));
      // Undefined from the caller passes through as no draft. An empty object is truthy and does
      // make one.
      return content && createProfileDraftEvent(JSON.stringify(content), event?.tags);
    },
    async save(draft) {
      checkAccount();
      // The update waits for `publish`, so a failed publication leaves the profile shown as it
      // was.
      await updateProfileEvent(await publish(draft));
    },
  });
}
