import type { Event } from "nostr-tools/core";
import { v2 as nip44 } from "nostr-tools/nip44";
import { getEventHash } from "nostr-tools/pure";
import { createKey, finalizeEvent, getPublicKey, signWhenRead } from "./signing.ts";

const SEAL = 13;
const GIFT_WRAP = 1059;
const MAX_BACKDATING_SECONDS = 172_800;

/** Both keys of somebody who writes or gets letters: who they are, and what their letters are locked with. */
export interface Correspondent {
  key: Uint8Array;
  letterKey: Uint8Array;
}

export interface Letter {
  /** 14 is a text, 15 a file, 7 a reaction. */
  kind?: number;
  content: string;
  tags?: string[][];
  createdAtSeconds: number;
}

/** The key of somebody's letters, apart from the key of the account. */
export const getLetterKey = (name: string): Uint8Array => createKey(`letters ${name}`);
export const getCorrespondent = (name: string): Correspondent => ({
  key: createKey(name),
  letterKey: getLetterKey(name),
});

/** Agreeing on a key takes longer than all the rest, and the same pairs write to each other again and again. */
const sharedKeys = new Map<string, Uint8Array>();
function getSharedKey(key: Uint8Array, pubkey: string): Uint8Array {
  const pair = `${Buffer.from(key).toString("hex")}:${pubkey}`;
  const shared = sharedKeys.get(pair) ?? nip44.utils.getConversationKey(key, pubkey);
  sharedKeys.set(pair, shared);
  return shared;
}

function wrap(seal: Event, to: Correspondent, createdAtSeconds: number, position: number): Event {
  const lockPubkey = getPublicKey(to.letterKey);
  // A few keys by turns are enough to hide the sender, and quicker than a new one each time.
  const onceKey = createKey(`once ${position % 6}`);
  const backdated = Math.round(createdAtSeconds - ((position * 7919) % MAX_BACKDATING_SECONDS));
  return signWhenRead(
    {
      kind: GIFT_WRAP,
      content: nip44.encrypt(JSON.stringify(seal), getSharedKey(onceKey, lockPubkey)),
      tags: [
        ["p", lockPubkey],
        ["p", getPublicKey(to.key)],
      ],
      created_at: backdated,
    },
    onceKey,
  );
}

/** Locks a letter for its addressee and for its writer; older clients read the second form of each. */
export function wrapLetter(from: Correspondent, to: Correspondent, letter: Letter, position = 0) {
  const rumor = {
    created_at: letter.createdAtSeconds,
    kind: letter.kind ?? 14,
    tags: [["p", getPublicKey(to.key)], ...(letter.tags ?? [])],
    content: letter.content,
    pubkey: getPublicKey(from.key),
  };
  const id = getEventHash(rumor);
  const senderLock = getPublicKey(from.letterKey);
  const seal = (reader: Correspondent, isSignedByAccount: boolean) =>
    finalizeEvent(
      {
        kind: SEAL,
        content: nip44.encrypt(
          JSON.stringify({ ...rumor, id }),
          getSharedKey(from.letterKey, getPublicKey(reader.letterKey)),
        ),
        tags: isSignedByAccount ? [["n", senderLock]] : [],
        created_at: letter.createdAtSeconds,
      },
      isSignedByAccount ? from.key : from.letterKey,
    );
  const wrapFor = (reader: Correspondent, offset: number) =>
    [true, false].map((isSigned, index) =>
      wrap(seal(reader, isSigned), reader, letter.createdAtSeconds, position * 4 + offset + index),
    );
  return { id, forAddressee: wrapFor(to, 0), forWriter: wrapFor(from, 2) };
}
