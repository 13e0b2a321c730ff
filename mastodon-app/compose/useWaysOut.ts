import { useState } from "preact/hooks";
import { clientApi } from "../core/api/clients.ts";
import { t } from "../core/i18n/t.ts";
import { describeOutcome } from "../core/shell/composeOutcome.ts";
import { openComposeWindow } from "../core/shell/openComposer.ts";
import type { ComposeProps, ComposeResult } from "../core/start/sheets.ts";
import { states } from "../core/state/states.ts";
import { askUntilKnown } from "../core/util/askUntilKnown.ts";
import { createHandOver, isTakenOver, preparePopIn } from "./drafts/handOver.ts";
import { findSubmitted, submitForm } from "./send/submitForm.ts";
import type { OpenComposer } from "./useComposerLife.ts";

/** How long a window stays to find out whether a post that was given up is out */
const LONGEST_LOOK_MS = 10_000;

/** Everything by which a post leaves its composer: sent, given up, or on its way to another window. */
export function useWaysOut(
  { form, keeper, isOpen, end }: OpenComposer,
  { onClose, standalone = false }: Pick<ComposeProps, "onClose" | "standalone">,
) {
  const [isGivenUp, setGivenUp] = useState(false);
  const { masto, instance } = clientApi();
  const sending = { masto, instance, keeper, isOpen };

  function finish(result: ComposeResult) {
    if (standalone && !isOpen()) globalThis.__nativeAlert?.(describeOutcome(result));
    end();
    onClose(result);
  }

  /** A post that was given up may be out all the same. */
  const tellIfSent = () =>
    askUntilKnown(async () => {
      const result = await findSubmitted(form, sending);
      if (result) finish(result);
      else if (standalone) onClose();
    });

  async function send() {
    const result = await submitForm(form, sending);
    if (result) finish(result);
    else if (!isOpen()) tellIfSent();
  }

  async function close() {
    if (!isOpen()) return;
    if (!form.isDiscardable() && !confirm(t("You have unsaved changes. Discard this post?"))) return;
    const isBeingSent = states.composerState.publishing;
    end();
    await keeper.remove();
    // A window can say what became of its post only while it is there.
    if (standalone) {
      setGivenUp(true);
      setTimeout(onClose, LONGEST_LOOK_MS);
    } else onClose();
    if (!isBeingSent) tellIfSent();
  }

  async function popOut() {
    const opened = openComposeWindow(createHandOver(form));
    if (!opened) return;
    // The record of a new post stays until the window has taken over; that of an edit belongs to this tab.
    if (form.request.editStatus) {
      const { loadState: before } = form.state;
      form.change({ loadState: "loading" });
      const isGone = await isTakenOver(opened);
      form.change({ loadState: before });
      if (!isGone || !isOpen()) return;
      await keeper.remove();
    }
    end();
    onClose();
  }

  function popIn() {
    const fn = preparePopIn(form);
    if (fn) onClose({ fn });
  }

  function minimize() {
    void keeper.saveComposerDraft();
    states.composerState.minimized = true;
  }

  return { isGivenUp, send, close, popOut, popIn, minimize };
}
