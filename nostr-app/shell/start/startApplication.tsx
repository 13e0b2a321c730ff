import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { postDraftService } from "../../compose/drafts/postDraftService.ts";
import { forgetEarlyAnswers } from "../../services/relays/sockets/earlySocket.ts";
import { blossomCacheServerService } from "../../services/singletons.ts";
import { afterFirstNotes } from "../../services/util/firstNotes.ts";
import { runWhenIdle } from "../../services/util/runWhenIdle.ts";
import { AppRoot } from "./AppRoot.tsx";
import { ErrorBoundary } from "./ErrorBoundary.tsx";
import { leaveFormerAccount } from "./leaveFormerAccount.ts";
import { prepareOpeningNote } from "./prepareOpeningNote.ts";
import { startSession } from "./startSession.ts";
import { hideLastScreen, takeOver } from "./takeOver.ts";

/** What the first screen doesn't need. */
function startInBackground(): void {
  postDraftService.init().catch((error: unknown) => {
    console.error("[main] post draft init failed:", error);
  });
  blossomCacheServerService.init().catch((error: unknown) => {
    console.error("[main] blossom cache init failed:", error);
  });
}

export async function startApplication(): Promise<void> {
  const root = document.getElementById("root");
  if (!root) throw new Error("The page has no root element");
  void afterFirstNotes().then(forgetEarlyAnswers);
  prepareOpeningNote(window.location.pathname);
  await startSession();
  leaveFormerAccount();
  hideLastScreen();
  createRoot(root).render(
    <StrictMode>
      <ErrorBoundary>
        <AppRoot />
      </ErrorBoundary>
    </StrictMode>,
  );
  void takeOver();
  runWhenIdle(startInBackground);
}
