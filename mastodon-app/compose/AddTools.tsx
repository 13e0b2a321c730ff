/*
 * Decides which additions a post can have at the moment and hands them to the row of buttons as a
 * list of actions. What is offered depends on the device, the server and the settings, and what is
 * disabled depends on the state of the form. An action changes the form, opens a sheet or clicks
 * one of two hidden file inputs, whose files are then appended to the form.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../core/api/clients.ts";
import { takesMediaWithPolls } from "../core/api/features.ts";
import { getCurrentInstanceConfiguration } from "../core/api/instance.ts";
import { canSchedule, lacksScheduling } from "../core/api/scheduling.ts";
import { t } from "../core/i18n/t.ts";
import { states } from "../core/state/states.ts";
import { askUntilKnown } from "../core/util/askUntilKnown.ts";
import { type AddAction, AddActions } from "./AddActions.tsx";
import { type ComposeForm, useForm } from "./form/ComposeForm.ts";
import { NEW_POLL } from "./form/fields.ts";
import { CameraInput, FilePickerInput, hasCamera } from "./media/FileInputs.tsx";
import { getMediaLimits } from "./media/mediaTypes.ts";
import { appendFiles } from "./media/prepareMediaFiles.ts";

/** Time enough to write a little, and more than every server asks for. */
const SOONEST_MS = 600_000;

export interface AddToolsProps {
  form: ComposeForm;
  /** Puts the keyboard into a field that has just come. */
  focus: (selector: string) => void;
  openSheet: (name: "custom-emojis" | "gif") => void;
}

/** Everything that a post can have besides its text. */
export function AddTools({ form, focus, openSheet }: AddToolsProps) {
  const { loadState, mediaAttachments, sensitive, poll, scheduledAt } = useForm(form);
  const { composerGIFPicker } = useSnapshot(states.settings);
  // A server that names no limit counts as one that takes polls. One that allows a single choice
  // gets no poll action, since a poll needs two.
  const { polls } = getCurrentInstanceConfiguration();
  const { supportedMimeTypes, maxAttachments } = getMediaLimits();
  const camera = useRef<HTMLInputElement>(null);
  const picker = useRef<HTMLInputElement>(null);
  const isLoading = loadState === "loading" || !form.isFilled;
  const isEither = !takesMediaWithPolls();
  // Where a server takes either media or a poll, each shuts out the other: a poll disables camera,
  // media and GIF here, and a first attachment disables the poll below.
  const isFull = isLoading || mediaAttachments.length >= maxAttachments || (isEither && poll !== null);
  const isEdit = Boolean(form.request.editStatus);
  // Begins with what is known already, so that the action needn't wait for an answer that was had
  // before.
  const [isSchedulable, setSchedulable] = useState(!lacksScheduling());
  useEffect(() => {
    // An edit is never offered scheduling, so the server isn't asked.
    if (isEdit) return undefined;
    return askUntilKnown(async () => setSchedulable(await canSchedule(clientApi().masto)));
  }, [isEdit]);

  // What isn't offered stands as false in the list and is filtered out before the row is drawn.
  const actions: (AddAction | false)[] = [
    hasCamera() && {
      key: "camera",
      icon: "camera",
      label: t("Take photo or video"),
      disabled: isFull,
      // The input is drawn below whether or not this action is offered, and stays hidden; its
      // click opens the browser's own chooser.
      run: () => camera.current?.click(),
    },
    {
      key: "media",
      icon: "media",
      label: t("Add media"),
      disabled: isFull,
      run: () => picker.current?.click(),
    },
    {
      key: "warning",
      icon: "eye-close",
      label: t("Add content warning"),
      disabled: isLoading || sensitive,
      run() {
        form.change({ sensitive: true });
        // The field is drawn only after the change to the form. The composer's focus waits for a
        // timeout before it looks for the selector, and so finds it.
        focus("[name=spoilerText]");
      },
    },
    (polls.maxOptions ?? Infinity) > 1 && {
      key: "poll",
      icon: "poll",
      label: t("Add poll"),
      disabled: isLoading || poll !== null || (isEither && mediaAttachments.length > 0),
      run() {
        form.change({ poll: NEW_POLL });
        focus(".poll-choice input");
      },
    },
    {
      key: "emoji",
      icon: "emoji2",
      label: t("Add custom emoji"),
      isApart: true,
      disabled: isLoading,
      run: () => openSheet("custom-emojis"),
    },
    composerGIFPicker && {
      key: "gif",
      icon: "media",
      word: "GIF",
      label: t("Add GIF"),
      disabled: isFull,
      run: () => openSheet("gif"),
    },
    !isEdit &&
      isSchedulable && {
        key: "schedule",
        icon: "schedule",
        label: t("Schedule post"),
        isApart: true,
        disabled: isLoading || scheduledAt !== null,
        run() {
          // Ten minutes from the click: at 12:00 the field begins with 12:10.
          form.change({ scheduledAt: new Date(Date.now() + SOONEST_MS) });
          focus("[name=scheduledAt]");
        },
      },
  ];

  return (
    <>
      <AddActions actions={actions.filter((action) => action !== false)} />
      <CameraInput
        ref={camera}
        hidden
        supportedMimeTypes={supportedMimeTypes?.filter((type) => /^(image|video)\//.test(type))}
        onAttach={(coming) => appendFiles(form, coming)}
      />
      <FilePickerInput
        ref={picker}
        hidden
        supportedMimeTypes={supportedMimeTypes}
        maxMediaAttachments={maxAttachments}
        mediaAttachments={mediaAttachments}
        onAttach={(coming) => appendFiles(form, coming)}
      />
    </>
  );
}
