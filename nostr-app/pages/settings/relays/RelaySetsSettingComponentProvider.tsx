/*
 * Shares between the rows of relay sets which one is being renamed and which one is expanded. The
 * provider holds both as ids, with null for none, and the hook hands them out with their setters.
 * The two are independent, so a set can be renamed while another is open.
 */
import { createContext, type ReactNode, useMemo, useState } from "react";
import { useProvided } from "../../../providers/contexts/useProvided.ts";

interface RelaySetsSettingComponent {
  /** The set whose name is being written. */
  renamingRelaySetId: string | null;
  setRenamingRelaySetId: (id: string | null) => void;
  /** The set whose relays show. */
  expandedRelaySetId: string | null;
  setExpandedRelaySetId: (id: string | null) => void;
}

/**
 * Undefined by default, so that a missing provider can be told from one whose ids are null.
 */
const RelaySetsSettingComponentContext = createContext<RelaySetsSettingComponent | undefined>(undefined);

/** One relay set at a time is renamed, and one is open. */
export function RelaySetsSettingComponentProvider({ children }: { children: ReactNode }) {
  const [renamingRelaySetId, setRenamingRelaySetId] = useState<string | null>(null);
  const [expandedRelaySetId, setExpandedRelaySetId] = useState<string | null>(null);
  // Keeps the same object until one of the ids changes, so consumers don't render again just
  // because the provider did. The setters are left out of the dependencies because React keeps
  // them stable.
  const value = useMemo(
    () => ({ renamingRelaySetId, setRenamingRelaySetId, expandedRelaySetId, setExpandedRelaySetId }),
    [renamingRelaySetId, expandedRelaySetId],
  );
  return <RelaySetsSettingComponentContext value={value}>{children}</RelaySetsSettingComponentContext>;
}

export const useRelaySetsSettingComponent = () =>
  useProvided(
    RelaySetsSettingComponentContext,
    "useRelaySetsSettingComponent must be used within a RelaySetsSettingComponentProvider",
  );
