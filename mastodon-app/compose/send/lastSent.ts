import { store } from "../../core/storage/store.ts";

const KEY = "lastSentPost";

const isText = (value: unknown): value is string => typeof value === "string";

/** The newest post that this device knows to be out: whatever is older can't be the one that is sent next. */
export const getLastSent = (): string | undefined => store.account.get(KEY, isText) ?? undefined;

export const noteSent = (id: string): void => store.account.set(KEY, id);
