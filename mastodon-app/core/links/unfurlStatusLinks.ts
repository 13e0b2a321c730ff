import type { StoredStatus } from "../state/states.ts";
export function unfurlStatusLinks(_post: StoredStatus, _instance?: string): void {}
