import { useEffect, useState } from "preact/hooks";
import { t } from "../core/i18n/t.ts";
import { Loader } from "../core/kit/Loader.tsx";
import { LongWait } from "../core/kit/LongWait.tsx";
import { readHandle } from "../core/kit/people/handle.ts";
import { forgetHeldPost, readHeldPost } from "../core/shell/heldPost.ts";
import { nameAccount } from "../core/start/openSession.ts";
import type { ComposeProps } from "../core/start/sheets.ts";
import { loadAccountSettings } from "../core/state/settings.ts";
import type { ComposeRequest } from "../core/state/sheetRequests.ts";
import {
  getCurrentAccount,
  getCurrentAccountKey,
  keepPageAccount,
  setCurrentAccountID,
} from "../core/storage/accounts.ts";
import { attempt } from "../core/util/attempt.ts";
import { FailedLoad } from "../reading/lists/FailedLoad.tsx";
import { settings } from "../settings.ts";
import { Compose } from "./Compose.tsx";
import { findOpener } from "./drafts/handOver.ts";
import { MissingPostError, reopenWindow } from "./drafts/reopenWindow.ts";
import "./ComposeWindowApp.css";

/** Speaks for the account of the page that opened this window. False when that has no login any more. */
function takeAccount(): boolean {
  const wanted = globalThis.__ACCOUNT__ ?? readHeldPost()?.account;
  const [id, instance] = wanted?.split("@") ?? [];
  if (id && instance) setCurrentAccountID(id, instance);
  if (!getCurrentAccount()?.accessToken) return false;
  keepPageAccount();
  return !wanted || getCurrentAccountKey() === wanted;
}

/** What to compose: what the opener has handed over, or what this window held before it was loaded again. */
async function findRequest(): Promise<ComposeRequest> {
  if (globalThis.__COMPOSE__) return globalThis.__COMPOSE__;
  const held = readHeldPost();
  return held ? reopenWindow(held) : {};
}

function getTitle({ editStatus, replyToStatus }: ComposeRequest): string {
  if (editStatus) return t("Editing source status");
  if (!replyToStatus) return t("Compose");
  const { user, domain } = readHandle(replyToStatus.account.acct || replyToStatus.account.username);
  return t("Replying to @{0}", [user + domain]);
}

/** Gives the keyboard back to the page that opened this window, and goes. */
function closeWindow(): void {
  attempt(() => window.opener?.focus());
  window.close();
}

type State =
  | { name: "checking" | "signed-out" | "closed" }
  | { name: "composing"; request: ComposeRequest }
  | { name: "failed"; error: unknown };

/** Stands in place of a composer that would begin another post than the one that was being written. */
function FailedReopen({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const isMissing = error instanceof MissingPostError;
  const { status, spoilerText } = (isMissing && error.draft) || {};
  const written = [spoilerText, status].filter(Boolean).join("\n\n");
  return (
    <main class="compose-notice">
      <FailedLoad
        text={isMissing ? error.message : t("Unable to load post.")}
        error={isMissing ? error.cause : error}
        onRetry={onRetry}
      />
      {written && (
        <blockquote class="compose-written" dir="auto">
          {written}
        </blockquote>
      )}
    </main>
  );
}

/** A window that composes one post. */
export function ComposeWindowApp() {
  const [state, setState] = useState<State>({ name: "checking" });

  async function start() {
    setState({ name: "checking" });
    if (!takeAccount()) return setState({ name: "signed-out" });
    nameAccount();
    loadAccountSettings();
    try {
      const request = await findRequest();
      document.title = `${getTitle(request)} / ${settings.MIRELO_CLIENT_NAME}`;
      setState({ name: "composing", request });
    } catch (error) {
      setState({ name: "failed", error });
    }
  }

  useEffect(() => {
    void start();
  }, []);

  useEffect(() => {
    if (state.name === "closed") closeWindow();
  }, [state]);

  const handleClose: ComposeProps["onClose"] = async (result) => {
    const opener = findOpener();
    if (result?.newStatus && opener) {
      attempt(() => {
        opener.states.reloadStatusPage++;
        if (result.scheduledAt) opener.states.reloadScheduledPosts++;
      });
    }
    await result?.fn?.();
    forgetHeldPost();
    setState({ name: "closed" });
  };

  if (state.name === "failed") return <FailedReopen error={state.error} onRetry={start} />;
  if (state.name === "checking") {
    return (
      <main class="compose-notice">
        <Loader id="loader-root" aria-label={t("Loading…")} />
        <LongWait />
      </main>
    );
  }
  if (state.name === "signed-out") {
    return (
      <main class="compose-notice">
        <h1>{t("Error")}</h1>
        <p>{t("Login required.")}</p>
        <p>
          <a class="btn" href="../">
            {t("Go home")}
          </a>
        </p>
      </main>
    );
  }
  if (state.name === "composing") {
    return (
      <main aria-label={t("Compose")}>
        <Compose {...state.request} standalone hasOpener={Boolean(window.opener)} onClose={handleClose} />
      </main>
    );
  }
  return (
    <main class="compose-notice">
      <p>{t("You may close this page now.")}</p>
      <p>
        <button type="button" class="btn" onClick={closeWindow}>
          {t("Close window")}
        </button>
      </p>
    </main>
  );
}
