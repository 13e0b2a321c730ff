import { generateTid } from "../atproto.ts";
import type { XrpcClient } from "./core.ts";
import { ApiError } from "./failures.ts";
import type { RecordRef, StoredRecord } from "./records.ts";

interface RecordStore {
  /** Null when there is no such record. */
  findRecord(uri: string): Promise<StoredRecord | null>;
  putRecord(collection: string, rkey: string, record: object, swapCid?: string | null): Promise<RecordRef>;
}

/** What nobody knows the fate of yet. */
interface Creation {
  rkey: string;
  /** What the record says, but for the time; null once different tries have said different things. */
  content: string | null;
}

/**
 * Gives the one way of creating a record. An answer can get lost after the record was made, so its key is chosen here
 * and kept for the next try, which first looks whether the record is there.
 */
export function createRecordCreation(xrpc: XrpcClient, { findRecord, putRecord }: RecordStore) {
  /** By the key that was chosen for it, else by what the record says. */
  const creations = new Map<string, Creation>();

  /**
   * What is asked for under a `chosenKey` is the same record at each try, also when it says something else by then, and
   * when an earlier page has asked for it.
   */
  return async function createRecord(
    collection: string,
    record: object,
    chosenKey?: string,
  ): Promise<RecordRef> {
    const content = JSON.stringify([collection, { ...record, createdAt: undefined }]);
    const id = chosenKey ?? content;
    const earlier = creations.get(id);
    const rkey = chosenKey ?? earlier?.rkey ?? generateTid();
    const isChanged = earlier ? earlier.content !== content : chosenKey !== undefined;
    creations.set(id, { rkey, content: earlier && isChanged ? null : content });
    const repo = xrpc.session.did;
    const uri = `at://${repo}/${collection}/${rkey}`;

    async function findCreated(): Promise<RecordRef | null> {
      const found = await findRecord(uri);
      if (!found) return null;
      const { cid } = found;
      return isChanged ? putRecord(collection, rkey, record, cid) : { uri, cid: cid ?? "" };
    }
    async function create(): Promise<RecordRef> {
      try {
        const body = { repo, collection, rkey, record };
        return (await xrpc.post<RecordRef>("com.atproto.repo.createRecord", body)).data;
      } catch (error) {
        // Servers also refuse what is there already.
        const created = error instanceof ApiError ? await findCreated().catch(() => null) : null;
        if (!created) throw error;
        return created;
      }
    }

    const created = (earlier && (await findCreated())) ?? (await create());
    creations.delete(id);
    return created;
  };
}
