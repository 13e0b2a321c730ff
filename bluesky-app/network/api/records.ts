/*
 * Reads, creates, replaces and deletes repository records over XRPC. Writes and deletes name the
 * session's DID as the repository, while reads by URI take the repository from the URI, so they
 * can reach other accounts' records too. New records go through `createRecord`, which is built
 * from `findRecord` and `putRecord`; lists and the profile can also be put directly under a known
 * key. Undoing a like, repost, follow or block starts from the record URI in the `viewer` part of
 * a post or profile, so that view has to be current.
 */
import { getRKey, parseUri } from "../../core/dataHelpers.ts";
import { batch, getCurrentTimestamp, isObject } from "../../core/utils.ts";
import type { ListRecord, ProfileRecord } from "../../core/wire.ts";
import type { XrpcClient } from "./core.ts";
import { isRecordNotFound } from "./failures.ts";
import { createRecordCreation } from "./newRecords.ts";

export interface RecordRef {
  uri: string;
  cid: string;
}
export interface StoredRecord<Value = Record<string, unknown>> {
  uri: string;
  cid?: string;
  value: Value;
}
export interface BlobRef {
  $type: "blob";
  ref: { $link: string };
  mimeType: string;
  size: number;
}
type Write = Record<string, unknown>;
/**
 * `viewer.like` and `viewer.repost` are the URIs of the user's own records, not of the post. They
 * are absent when there is nothing to undo.
 */
interface PostWithViewer extends RecordRef {
  viewer?: { like?: string; repost?: string };
}
interface ProfileWithViewer {
  did: string;
  viewer?: { following?: string; blocking?: string };
}

const REPOSTS_AT_ONCE = 5;

function requireReference(uri: string | undefined): string {
  if (!uri) throw new Error("There is no record to delete");
  return getRKey({ uri });
}

/** Reads and writes of the account's own repository. */
export function createRecordOperations(xrpc: XrpcClient) {
  /** Resolves to whether the server says that there was such a record. */
  async function deleteRecord(collection: string, rkey: string): Promise<boolean> {
    const body = { repo: xrpc.session.did, collection, rkey };
    const { data } = await xrpc.post<unknown>("com.atproto.repo.deleteRecord", body, { mayBeEmpty: true });
    // Deleting a record that is already gone is no error for the server, but its answer then has
    // no `commit`. An empty answer also gives false.
    return isObject(data) && "commit" in data;
  }

  /** Without a CID `swapRecord` still goes along as null: the write then only creates, never overwrites. */
  async function putRecord(
    collection: string,
    rkey: string,
    record: object,
    swapCid?: string | null,
  ): Promise<RecordRef> {
    // `$type` comes before the spread, so a `$type` in the record itself wins. With a CID in
    // `swapRecord` the write succeeds only while the stored record still has that CID, which keeps
    // a change made elsewhere from being overwritten.
    const body = {
      repo: xrpc.session.did,
      collection,
      rkey,
      record: { $type: collection, ...record },
      swapRecord: swapCid ?? null,
    };
    return (await xrpc.post<RecordRef>("com.atproto.repo.putRecord", body)).data;
  }

  function readRecord<Value>(repo: string, collection: string, rkey: string): Promise<StoredRecord<Value>> {
    return xrpc.read("com.atproto.repo.getRecord", { repo, collection, rkey });
  }
  async function getRecord<Value = Record<string, unknown>>(uri: string): Promise<StoredRecord<Value>> {
    // Parts missing from the URI become empty strings, so a malformed URI is still sent and fails
    // with the server's answer.
    const { repo = "", collection = "", rkey = "" } = parseUri(uri);
    return readRecord(repo, collection, rkey);
  }
  async function findRecord<Value = Record<string, unknown>>(
    uri: string,
  ): Promise<StoredRecord<Value> | null> {
    try {
      // The `await` is needed: without it a rejection would pass by the `catch` and reach the
      // caller.
      return await getRecord<Value>(uri);
    } catch (error) {
      // Other failures are thrown again, so an outage is not mistaken for a missing record.
      if (isRecordNotFound(error)) return null;
      throw error;
    }
  }
  const createRecord = createRecordCreation(xrpc, { findRecord, putRecord });

  function getRepost(uri: string): Promise<StoredRecord> {
    return getRecord(uri);
  }

  return {
    // Picking `uri` and `cid` lets callers pass a whole post view without its other members ending
    // up in the record. The CID ties the like to one version of the post.
    createLikeRecord({ uri, cid }: RecordRef): Promise<RecordRef> {
      return createRecord("app.bsky.feed.like", { createdAt: getCurrentTimestamp(), subject: { uri, cid } });
    },
    deleteLikeRecord(post: PostWithViewer): Promise<boolean> {
      return deleteRecord("app.bsky.feed.like", requireReference(post.viewer?.like));
    },
    createRepostRecord({ uri, cid }: RecordRef): Promise<RecordRef> {
      return createRecord("app.bsky.feed.repost", {
        createdAt: getCurrentTimestamp(),
        subject: { uri, cid },
      });
    },
    deleteRepostRecord(post: PostWithViewer): Promise<boolean> {
      return deleteRecord("app.bsky.feed.repost", requireReference(post.viewer?.repost));
    },

    // A follow or block points at an account, so its subject is a bare DID and not a URI with a
    // CID.
    createFollowRecord({ did }: ProfileWithViewer): Promise<RecordRef> {
      return createRecord("app.bsky.graph.follow", { createdAt: getCurrentTimestamp(), subject: did });
    },
    deleteFollowRecord(profile: ProfileWithViewer): Promise<boolean> {
      return deleteRecord("app.bsky.graph.follow", requireReference(profile.viewer?.following));
    },
    blockActor({ did }: ProfileWithViewer): Promise<RecordRef> {
      return createRecord("app.bsky.graph.block", { createdAt: getCurrentTimestamp(), subject: did });
    },
    unblockActor(profile: ProfileWithViewer): Promise<boolean> {
      return deleteRecord("app.bsky.graph.block", requireReference(profile.viewer?.blocking));
    },

    createListItemRecord(listUri: string, memberDid: string): Promise<RecordRef> {
      const record = { createdAt: getCurrentTimestamp(), subject: memberDid, list: listUri };
      return createRecord("app.bsky.graph.listitem", record);
    },
    deleteListItemRecord(listItemUri: string): Promise<boolean> {
      return deleteRecord("app.bsky.graph.listitem", requireReference(listItemUri));
    },
    blockModList(listUri: string): Promise<RecordRef> {
      return createRecord("app.bsky.graph.listblock", { createdAt: getCurrentTimestamp(), subject: listUri });
    },
    unblockModList(listBlockUri: string): Promise<boolean> {
      return deleteRecord("app.bsky.graph.listblock", requireReference(listBlockUri));
    },
    /** Asked for again under the same key, it is the same list. */
    createListRecord(record: object, rkey?: string): Promise<RecordRef> {
      return createRecord("app.bsky.graph.list", { $type: "app.bsky.graph.list", ...record }, rkey);
    },
    putListRecord(rkey: string, record: object, swapCid?: string | null): Promise<RecordRef> {
      return putRecord("app.bsky.graph.list", rkey, record, swapCid);
    },
    // A repository has one profile, under the fixed key `self`. To change an existing one, pass
    // the CID that `getProfileRecord` returned; without it the write can only create.
    putProfileRecord(record: object, swapCid?: string | null): Promise<RecordRef> {
      return putRecord("app.bsky.actor.profile", "self", record, swapCid);
    },

    // The result of the deletion is dropped, so this resolves even when the post was already gone.
    async deletePost({ uri }: { uri: string }): Promise<void> {
      await deleteRecord("app.bsky.feed.post", parseUri(uri).rkey ?? "");
    },

    async applyWrites(writes: readonly Write[]): Promise<unknown> {
      // The writes form one transaction, so they take effect together or not at all. `validate`
      // makes the server check the records against their schemas.
      const body = { repo: xrpc.session.did, writes, validate: true };
      return (await xrpc.post<unknown>("com.atproto.repo.applyWrites", body, { mayBeEmpty: true })).data;
    },

    async uploadBlob(blob: Blob, { signal }: { signal?: AbortSignal } = {}): Promise<BlobRef> {
      // The blob goes out as raw bytes, so it must not be turned into JSON, and its type has to be
      // given in the header.
      const { data } = await xrpc.request<{ blob: BlobRef }>("com.atproto.repo.uploadBlob", {
        method: "POST",
        body: blob,
        stringifyBody: false,
        // The server deletes what belongs to no record.
        isRepeatable: true,
        headers: { "Content-Type": blob.type },
        ...(signal ? { signal } : {}),
      });
      return data.blob;
    },

    async getProfileRecord(): Promise<StoredRecord<ProfileRecord>> {
      return readRecord(xrpc.session.did, "app.bsky.actor.profile", "self");
    },
    async getListRecord(rkey: string): Promise<StoredRecord<ListRecord>> {
      return readRecord(xrpc.session.did, "app.bsky.graph.list", rkey);
    },
    getRecord,
    /** Null when there is no such record. */
    findRecord,
    getRepost,

    /** A few at a time, to stay within the servers' limits; records that cannot be read are left out. */
    async getReposts(uris: readonly string[]): Promise<StoredRecord[]> {
      const records: StoredRecord[] = [];
      for (const some of batch(uris, REPOSTS_AT_ONCE)) {
        // Each group is settled before the next starts: 12 URIs go as 5, 5 and 2. `allSettled`
        // keeps one failure from losing the rest of its group. The order of `uris` is kept but the
        // result can be shorter, so match by `uri`.
        const answers = await Promise.allSettled(some.map((uri) => getRepost(uri)));
        for (const answer of answers) if (answer.status === "fulfilled") records.push(answer.value);
      }
      return records;
    },

    // Lists the account's items across all its lists, a page at a time, so a caller that wants one
    // list has to filter by `value.list`. An undefined, null or empty cursor starts from the first
    // page.
    async getListItems({ limit = 100, cursor }: { limit?: number; cursor?: string | null } = {}): Promise<{
      records: StoredRecord[];
      cursor?: string;
    }> {
      const query = { repo: xrpc.session.did, collection: "app.bsky.graph.listitem", limit };
      return xrpc.read("com.atproto.repo.listRecords", cursor ? { ...query, cursor } : query);
    },
  };
}
