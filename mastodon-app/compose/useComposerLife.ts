import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../core/api/clients.ts";
import { describeError } from "../core/api/describeError.ts";
import { initPreferences } from "../core/api/initClients.ts";
import { t } from "../core/i18n/t.ts";
import { noteHeldPost } from "../core/shell/heldPost.ts";
import { offerDrafts } from "../core/shell/offerDrafts.ts";
import type { ComposeRequest } from "../core/state/sheetRequests.ts";
import { states } from "../core/state/states.ts";
import { DraftKeeper, getDraftKey, readKeptEdit } from "./drafts/DraftKeeper.ts";
import { fetchFiles } from "./drafts/reopenDraft.ts";
import { ComposeForm } from "./form/ComposeForm.ts";
import type { ComposeAttachment } from "./form/fields.ts";
import { tellBothVersions } from "./send/describeFailure.ts";

const SAVE_INTERVAL_MS = 5000;

export interface OpenComposer {
  form: ComposeForm;
  keeper: DraftKeeper;
  /** False from the moment in which it closes. */
  isOpen: () => boolean;
  /** Nothing more is sent for it. */
  end: () => void;
}

/** Puts the files that this device has in their places. What neither it nor the server has is lost. */
const addFiles = (attachments: readonly ComposeAttachment[], files: readonly ComposeAttachment[]) =>
  attachments.flatMap((attachment) => {
    const found = files.find(({ uid }) => uid === attachment.uid);
    if (found?.fileData || found?.file) return found;
    return attachment.id ? attachment : [];
  });

async function loadSource(form: ComposeForm): Promise<void> {
  const { editStatus, draftStatus } = form.request;
  if (!editStatus) return;
  const fillIn = (...answer: Parameters<typeof form.fillIn>) => {
    if (form.fillIn(...answer)) tellBothVersions();
    if (draftStatus) form.change({ mediaAttachments: addFiles(form.state.mediaAttachments, files) });
  };
  // The page that they were attached in may have ended since.
  const files = draftStatus ? await fetchFiles(getDraftKey(form.uid), draftStatus) : [];
  try {
    const { statuses } = clientApi().masto.v1;
    // The copy that the edit began from may lack what another tab or device has changed.
    const [post, source] = await Promise.all([
      statuses.$select(editStatus.id).fetch(),
      statuses.$select(editStatus.id).source.fetch(),
    ]);
    fillIn(post, source);
  } catch (error) {
    alert(describeError(error));
    fillIn(editStatus);
  }
}

/** The form of one composer and its copy in the database, from its first drawing to its end. */
export function useComposerLife(request: ComposeRequest, isWindow: boolean): OpenComposer {
  const [composer] = useState(() => {
    const { editStatus, draftStatus } = request;
    const kept = editStatus && !draftStatus ? readKeptEdit(editStatus.id) : null;
    const form = new ComposeForm(kept ? { ...request, draftStatus: kept } : request);
    return { form, keeper: new DraftKeeper(form) };
  });
  const isOpen = useRef(true);
  const { form, keeper } = composer;

  useEffect(() => {
    void loadSource(form);
    // Another device may have changed them while this page was open.
    if (!request.editStatus && !request.draftStatus) {
      void initPreferences(clientApi().client).then(() => isOpen.current && form.beginAnew());
    }
    let heldQuote: unknown;
    const noteQuote = () => {
      const quoteStatus = form.activeQuote;
      if (!isWindow || !isOpen.current || quoteStatus === heldQuote) return;
      heldQuote = quoteStatus;
      noteHeldPost({ ...request, quoteStatus }, form.uid);
    };
    noteQuote();
    const save = () => void keeper.saveComposerDraft();
    /** Phones end hidden pages without another word. */
    const saveAtEnd = () => {
      if (document.visibilityState === "hidden") save();
    };
    const askBeforeLeaving = (event: BeforeUnloadEvent) => {
      if (!isOpen.current || form.isDiscardable()) return;
      save();
      event.preventDefault();
      event.returnValue = t("You have unsaved changes. Discard this post?");
    };
    save();
    const timer = setInterval(save, SAVE_INTERVAL_MS);
    let fileCount = form.state.mediaAttachments.length;
    // Bytes take too long to write when the page already ends.
    const unsubscribe = form.subscribe(() => {
      noteQuote();
      const { length } = form.state.mediaAttachments;
      if (length > fileCount) save();
      fileCount = length;
    });
    addEventListener("pagehide", save);
    addEventListener("beforeunload", askBeforeLeaving);
    document.addEventListener("visibilitychange", saveAtEnd);
    return () => {
      clearInterval(timer);
      unsubscribe();
      removeEventListener("pagehide", save);
      removeEventListener("beforeunload", askBeforeLeaving);
      document.removeEventListener("visibilitychange", saveAtEnd);
    };
  }, []);

  const end = () => {
    if (!isOpen.current) return;
    isOpen.current = false;
    Object.assign(states.composerState, { minimized: false, publishing: false, publishingError: false });
  };
  // Before another composer can begin.
  useLayoutEffect(
    () => () => {
      // Something else than its user has taken it away, with a text in it.
      if (isOpen.current && !isWindow && !request.editStatus && !form.isDiscardable()) offerDrafts();
      end();
      keeper.leave();
    },
    [],
  );

  return { form, keeper, isOpen: () => isOpen.current, end };
}
