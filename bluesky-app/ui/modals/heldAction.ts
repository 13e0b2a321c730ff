import type { ModalRenderContext } from "./modal.ts";

/** So long an action keeps its modal on the screen. */
const HOLD_MS = 5000;

/**
 * The action behind a modal's button. A server that stands still must lock nobody in: after a while the modal may go, and
 * the action goes on without it. Whoever gave the action tells the user of its failure.
 */
export class HeldAction {
  #startedAt: number | null = null;
  #outcome: Promise<boolean> | null = null;

  get isRunning(): boolean {
    return this.#startedAt !== null;
  }

  /** Whether the modal may be closed now. */
  get letsGo(): boolean {
    return this.#startedAt === null || performance.now() - this.#startedAt >= HOLD_MS;
  }

  /** Resolves to whether the action has succeeded. */
  run(action: () => unknown): Promise<boolean> {
    this.#startedAt = performance.now();
    const work = async () => {
      try {
        await action();
        return true;
      } catch {
        return false;
      } finally {
        this.#startedAt = null;
      }
    };
    this.#outcome = work();
    return this.#outcome;
  }

  /** Answers with `value` once the action has succeeded, or at once without one; a failure leaves the modal as it was. */
  async answer<Result>(
    { dismiss, update }: Pick<ModalRenderContext<object, Result>, "dismiss" | "update">,
    value: Result,
    action: (() => unknown) | undefined,
  ): Promise<void> {
    if (action) {
      const ending = this.run(action);
      update();
      if (!(await ending)) {
        update();
        return;
      }
    }
    await dismiss(value);
  }

  /** For a modal that went away without an answer: whether its action has succeeded all the same. */
  async awaitEnd(): Promise<boolean> {
    return (await this.#outcome) ?? false;
  }
}
