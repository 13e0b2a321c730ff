import type { mastodon } from "masto";
import { createContext, type RefObject } from "preact";
import { useContext } from "preact/hooks";

export type StatusEdit = mastodon.v1.StatusEdit;

export interface EditHistory {
  /** The post whose versions these are; quoted posts and replies around it have none. */
  statusID: string;
  /** Newest first; empty until loaded */
  editHistoryRef: RefObject<StatusEdit[]>;
  initEditHistory: () => Promise<void>;
  exitEditHistory: () => void;
  editHistoryMode: boolean;
  /** 0 is the newest. */
  editedAtIndex: number;
  prevEditedAt: () => void;
  nextEditedAt: () => void;
}

export const EditHistoryContext = createContext<Partial<EditHistory>>({});

/** Which version of the post around is being shown. Empty where nobody offers any. */
export function useEditHistory(): Partial<EditHistory> {
  return useContext(EditHistoryContext);
}
