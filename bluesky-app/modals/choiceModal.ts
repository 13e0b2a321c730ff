/*
 * Shows a message with a list of buttons and resolves to the value of the one chosen. Without
 * onChoose a click closes the modal at once; with it, the modal first waits for that action,
 * locked and with the chosen button marked as pending. A failed action unlocks it for another
 * choice, so the promise of choiceModal stays pending until a choice succeeds or the modal is
 * dismissed.
 */
import type { TemplateResult } from "lit-html";
import { Modal, type ModalRenderContext } from "./modal.ts";
import { type ModalButtonStyle, modalButtonTemplate, modalContentTemplate } from "./modalContent.ts";

export interface Choice<Value> {
  value: Value;
  label: string;
  style?: ModalButtonStyle;
}

export interface ChoiceOptions<Value> {
  title?: string;
  choices: Choice<Value>[];
  /** The modal stays open, without another choice, until this has completed; a failure lets the user choose again. */
  onChoose?: (value: Value) => unknown;
}

interface ChoiceProps<Value> extends ChoiceOptions<Value> {
  message: string | TemplateResult;
}

class ChoiceModal<Value> extends Modal<ChoiceProps<Value>, Value> {
  /**
   * The choice whose action is running, or null. It drives both the look of the buttons and
   * whether the modal may be dismissed, so update() has to follow a change that should be seen.
   */
  #pending: Choice<Value> | null = null;

  override get className(): string {
    return "bottom-sheet text-modal confirm-modal choice-modal compact";
  }

  override canDismiss(): boolean {
    return this.#pending === null;
  }

  override render(context: ModalRenderContext<ChoiceProps<Value>, Value>): TemplateResult {
    const { title, message, choices } = context.props;
    const isPending = this.#pending !== null;
    const buttons = choices.map((choice) =>
      modalButtonTemplate({
        label: choice.label,
        style: choice.style,
        isPending: choice === this.#pending,
        disabled: isPending,
        onClick: () => void this.#choose(choice, context),
      }),
    );
    return modalContentTemplate({ title, message, buttons, isList: true, isPending });
  }

  async #choose(
    choice: Choice<Value>,
    context: ModalRenderContext<ChoiceProps<Value>, Value>,
  ): Promise<void> {
    const { dismiss, update, props } = context;
    if (props.onChoose) {
      this.#pending = choice;
      update();
      try {
        // Called inside the try, so that an action that throws at once is handled like one that
        // rejects.
        await props.onChoose(choice.value);
      } catch {
        // Whoever gave the action tells the user of its failure.
        this.#pending = null;
        update();
        return;
      }
    }
    // On success #pending stays set, so canDismiss remains false while the modal closes with the
    // value.
    await dismiss(choice.value);
  }
}

/** Resolves to the chosen value, or to null when the user chose nothing. */
export async function choiceModal<Value>(
  message: string | TemplateResult,
  options: ChoiceOptions<Value>,
): Promise<Value | null> {
  const modal = new ChoiceModal<Value>({ ...options, message });
  // Only undefined and null become null here; chosen values such as false, 0 or an empty string
  // come through unchanged.
  return (await modal.open()) ?? null;
}
