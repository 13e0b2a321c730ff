import { useEffect, useState } from "preact/hooks";
import { t } from "../core/i18n/t.ts";
import { Loader } from "../core/kit/Loader.tsx";
import { readHandle } from "../core/kit/people/handle.ts";
import { nameAccount } from "../core/start/openSession.ts";
import type { ComposeProps } from "../core/start/sheets.ts";
import { loadAccountSettings } from "../core/state/settings.ts";
import type { ComposeRequest } from "../core/state/sheetRequests.ts";
import { getUnsentDraftKeys } from "../core/state/unsentDrafts.ts";
import {
  getCurrentAccount,
  getCurrentAccountKey,
  keepPageAccount,
  setCurrentAccountID,
} from "../core/storage/accounts.ts";
import { db } from "../core/storage/databases.ts";
import { store } from "../core/storage/store.ts";
import { attempt } from "../core/util/attempt.ts";
import { settings } from "../settings.ts";
import { Compose } from "./Compose.tsx";
import { getDraftKey, WINDOW_DRAFT } from "./drafts/DraftKeeper.ts";
import { findOpener } from "./drafts/handOver.ts";
import { isDraftRecord, reopenDraft } from "./drafts/reopenDraft.ts";
import "./ComposeWindowApp.css";

/** Speaks for the account of the page that opened this window. False when that has no login any more. */
function takeAccount(): boolean {
  const { __ACCOUNT__: wanted } = globalThis;
  const [id, instance] = wanted?.split("@") ?? [];
  if (id && instance) setCurrentAccountID(id, instance);
  if (!getCurrentAccount()?.accessToken) return false;
  keepPageAccount();
  return !wanted || getCurrentAccountKey() === wanted;
}

/** What to compose: what the opener has handed over, or the draft that this window held before it was loaded again. */
async function findRequest(): Promise<ComposeRequest> {
  if (globalThis.__COMPOSE__) return globalThis.__COMPOSE__;
  const uid = store.session.get(WINDOW_DRAFT);
  const key = uid && getDraftKey(uid);
  if (!key || !(await getUnsentDraftKeys()).includes(key)) return {};
  const record = await db.drafts.get(key);
  return (isDraftRecord(record) && (await reopenDraft(record))) || {};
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

type State = { name: "checking" | "signed-out" | "closed" } | { name: "composing"; request: ComposeRequest };

/** A window that composes one post. */
export function ComposeWindowApp() {
  const [state, setState] = useState<State>({ name: "checking" });

  useEffect(() => {
    async function start() {
      if (!takeAccount()) return setState({ name: "signed-out" });
      nameAccount();
      loadAccountSettings();
      const request = await findRequest().catch(() => ({}));
      document.title = `${getTitle(request)} / ${settings.MIRELO_CLIENT_NAME}`;
      setState({ name: "composing", request });
    }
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
    store.session.del(WINDOW_DRAFT);
    setState({ name: "closed" });
  };

  if (state.name === "checking") return <Loader id="loader-root" aria-label={t("Loading…")} />;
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
