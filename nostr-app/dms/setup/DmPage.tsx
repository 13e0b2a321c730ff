/*
 * Shows one screen for each state that `useDmGate` reports: a spinner, the prompt to sign in, a
 * step of the setup, or the messages themselves. Each step of the setup gets a callback of the
 * gate, so the gate learns when the step is done and its state decides what shows next. The
 * settings are opened from the search bar and sit above the messages, in the ready state only.
 */
import { type Ref, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { ChatHistoryBackup } from "../backup/ChatHistoryBackup.tsx";
import { DmUserSearchBar } from "../list/DmUserSearchBar.tsx";
import { MessagesPage } from "../list/MessagesPage.tsx";
import { DmRelaysSetup } from "./DmRelaysSetup.tsx";
import { DmSignInPrompt } from "./DmSignInPrompt.tsx";
import { EnableDmPrompt } from "./EnableDmPrompt.tsx";
import { EncryptionKeySection } from "./EncryptionKeySection.tsx";
import { EncryptionKeySync } from "./EncryptionKeySync.tsx";
import { useDmGate } from "./useDmGate.ts";
import "./DmPage.css";
import "./DmSettings.css";

/** The private messages, once the account has all that they need. */
export function DmPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const { pubkey, account } = useNostr();
  const gate = useDmGate();
  /** The settings belong to one visit of the page. */
  const [openedIn, setOpenedIn] = useState<number | null>(null);
  const isReady = gate.state === "ready";
  // Holds the number of a visit instead of a plain yes or no: settings opened in visit 3 count as
  // closed once the gate's visit is 4, without an effect that resets them.
  const areSettingsOpen = isReady && openedIn === gate.visit;
  const bar = {
    showSettings: isReady,
    isSettingsActive: areSettingsOpen,
    onSettingsClick: () => setOpenedIn(areSettingsOpen ? null : gate.visit),
  };

  function renderContent() {
    switch (gate.state) {
      case "loading":
        return (
          <div className="dm-page-loading" aria-busy>
            <Spinner />
          </div>
        );
      case "need_login":
        return <DmSignInPrompt />;
      case "need_relays":
        // With `onComplete` the list is saved by a button at the end. The same component in the
        // settings below gets no callback and therefore saves each change at once.
        return <DmRelaysSetup onComplete={gate.check} />;
      case "need_encryption_key":
        return <EnableDmPrompt onPublish={gate.enable} />;
      case "need_sync":
        return <EncryptionKeySync onComplete={gate.handleSynced} />;
      case "ready":
        return (
          <>
            {areSettingsOpen && pubkey && (
              <div className="dm-settings">
                <DmRelaysSetup />
                <ChatHistoryBackup accountPubkey={pubkey} />
                <EncryptionKeySection onReset={gate.reset} />
              </div>
            )}
            <MessagesPage />
          </>
        );
    }
  }
  return (
    <PrimaryPageLayout
      ref={ref}
      pageName="dms"
      titlebar={<DmUserSearchBar {...bar} />}
      mobileTitlebar={<DmUserSearchBar {...bar} mobile />}
      hideTitlebarBottomBorder={isReady}
      displayScrollToTopButton
    >
      {/* What was begun for one account never shows for the next. */}
      <div key={`${account?.pubkey} ${account?.signerType}`}>{renderContent()}</div>
    </PrimaryPageLayout>
  );
}
