import { createContext } from "react";
import { useProvided } from "../../providers/contexts/useProvided.ts";
import type { PostDraft } from "../../services/database/records.ts";

export type DraftTab = "draft" | "failed";

export interface DraftBox {
  open: boolean;
  activeTab: DraftTab;
  /** The draft that its owner goes on with. */
  editingDraft: PostDraft | null;
  canGoBack: boolean;
  /** `goBack` leads to where the box was opened from. */
  openDraftBox: (tab?: DraftTab, goBack?: () => void) => void;
  showTab: (tab: DraftTab) => void;
  closeDraftBox: () => void;
  goBack: () => void;
  startEditingDraft: (draft: PostDraft) => void;
  finishEditingDraft: () => void;
}

export const DraftBoxContext = createContext<DraftBox | undefined>(undefined);

export const useDraftBox = () =>
  useProvided(DraftBoxContext, "useDraftBox must be used within DraftBoxProvider");
