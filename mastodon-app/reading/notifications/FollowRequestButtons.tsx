/*
 * Accepts or rejects a follow request and shows how that went. A click disables both buttons,
 * sends the answer for the account of the given token, and ends either in a lasting mark or back
 * at the enabled buttons. When the call fails, the relationship is read to find out whether the
 * answer took effect all the same.
 */
import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { type Api, clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { pulse } from "../../core/kit/haptics.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { tellFailure } from "../../core/kit/toasts/tellFailure.ts";

/**
 * The values double as method names on the selected request, so they can't be renamed freely.
 */
type Choice = "authorize" | "reject";

/**
 * Compares with true and false strictly, so an empty relationship proves neither choice. A
 * rejection needs both fields to be false: while requestedBy is true, the request still waits.
 */
const isDone = (choice: Choice, { followedBy, requestedBy }: Partial<mastodon.v1.Relationship>) =>
  choice === "authorize" ? followedBy === true : followedBy === false && requestedBy === false;

/** Answers a request. The answer may get lost after the server has done it, and the request is then gone. */
export async function answerFollowRequest(
  { masto }: Pick<Api, "masto">,
  accountID: string,
  choice: Choice,
): Promise<boolean> {
  try {
    const { followedBy } = await masto.v1.followRequests.$select(accountID)[choice]();
    // Accepting must leave followedBy true and rejecting must leave it false; for a rejection,
    // false === false gives true.
    return followedBy === (choice === "authorize");
  } catch (error) {
    const { relationships } = masto.v1.accounts;
    // A failing lookup counts as no relationship, so the caller gets the error of the answer
    // itself and not that of the lookup.
    const [relationship] = await relationships.fetch({ id: [accountID] }).then(undefined, () => []);
    if (!isDone(choice, relationship ?? {})) throw error;
    return true;
  }
}

interface FollowRequestButtonsProps {
  accountID: string;
  /** Whose request it is; the current account's unless given */
  accessToken?: string;
  /**
   * Runs only after an answer that took effect.
   */
  onChange?: () => void;
}

export function FollowRequestButtons({ accountID, accessToken, onChange }: FollowRequestButtonsProps) {
  // "done" is final and keeps both buttons disabled; a failure returns to "default", where the
  // user can try again.
  const [state, setState] = useState<"default" | "loading" | "done">("default");
  const [choice, setChoice] = useState<Choice>();

  async function answer(chosen: Choice) {
    pulse(chosen === "authorize" ? "medium" : "light");
    setChoice(chosen);
    setState("loading");
    // A thrown error is told to the user and becomes false. An answer that merely came back false
    // resets the buttons without a message.
    const isAnswered = await answerFollowRequest(clientApi({ accessToken }), accountID, chosen).catch(
      (error: unknown) => {
        tellFailure(error);
        return false;
      },
    );
    setState(isAnswered ? "done" : "default");
    if (isAnswered) onChange?.();
  }

  return (
    <p class="follow-request-buttons">
      <button
        type="button"
        class="btn small"
        disabled={state !== "default"}
        onClick={() => void answer("authorize")}
      >
        {t("Accept")}
      </button>
      <button
        type="button"
        class="btn small danger"
        disabled={state !== "default"}
        onClick={() => void answer("reject")}
      >
        {t("Reject")}
      </button>
      <span role="status">
        {state === "loading" && <Loader />}
        {state === "done" &&
          (choice === "authorize" ? (
            <Icon icon="check-circle" alt={t("Accepted")} class="notification-accepted" />
          ) : (
            <Icon icon="x-circle" alt={t("Rejected")} class="notification-rejected" />
          ))}
      </span>
    </p>
  );
}
