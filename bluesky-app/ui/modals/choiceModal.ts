/*
 * Asks the user to pick one of several answers, if need be after running an action for the picked
 * one. A press goes through HeldAction, which keeps the modal until the action ends and dismisses
 * it with the value only on success. Whoever asked gets that value, or null.
 */
import type { TemplateResult } from "lit-html";
import { HeldAction } from "./heldAction.ts";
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
  /** Takes the question back: nobody has to choose any more. */
  signal?: AbortSignal;
}

interface ChoiceProps<Value> extends ChoiceOptions<Value> {
  message: string | TemplateResult;
}

class ChoiceModal<Value> extends Modal<ChoiceProps<Value>, Value> {
  readonly action = new HeldAction();
  /**
   * Stays set after a failed action, so it alone doesn't tell that the choice went through; the
   * action's outcome must be asked, too.
   */
  pending: Choice<Value> | null = null;

  override get className(): string {
    return "bottom-sheet text-modal confirm-modal choice-modal compact";
  }

  override canDismiss(): boolean {
    return this.action.letsGo;
  }

  override render(context: ModalRenderContext<ChoiceProps<Value>, Value>): TemplateResult {
    const { title, message, choices } = context.props;
    const isPending = this.action.isRunning;
    const buttons = choices.map((choice) =>
      modalButtonTemplate({
        label: choice.label,
        style: choice.style,
        isPending: isPending && choice === this.pending,
        disabled: isPending,
        // Each press passes on the context of this drawing, through which HeldAction redraws and
        // dismisses.
        onClick: () => this.#choose(choice, context),
      }),
    );
    return modalContentTemplate({ title, message, buttons, isList: true, isPending });
  }

  #choose(choice: Choice<Value>, context: ModalRenderContext<ChoiceProps<Value>, Value>): void {
    const { onChoose } = context.props;
    this.pending = choice;
    void this.action.answer(context, choice.value, onChoose && (() => onChoose(choice.value)));
  }
}

/** Resolves to the chosen value, or to null when the user chose nothing. */
export async function choiceModal<Value>(
  message: string | TemplateResult,
  options: ChoiceOptions<Value>,
): Promise<Value | null> {
  const modal = new ChoiceModal<Value>({ ...options, message });
  // Must be set before `open`, which reads the signal once at its start.
  modal.settledElsewhere = options.signal;
  const answer = await modal.open();
  if (answer !== undefined) return answer;
  // The modal may go while a slow action still runs. If "draft" was pressed and its action
  // succeeds later, the answer is still "draft"; after a failure, or with no press at all, it is
  // null.
  return (await modal.action.awaitEnd()) ? (modal.pending?.value ?? null) : null;
}
