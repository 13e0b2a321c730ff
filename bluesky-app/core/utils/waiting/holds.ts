/** Counts who keeps something back, such as a question that nothing may cover. */
export class Holds {
  readonly #onChange: (isHeld: boolean) => void;
  #count = 0;

  constructor(onChange: (isHeld: boolean) => void) {
    this.#onChange = onChange;
  }

  get isHeld(): boolean {
    return this.#count > 0;
  }

  /** Gives the function that lets go again. */
  take(): () => void {
    this.#count++;
    if (this.#count === 1) this.#onChange(true);
    let isTaken = true;
    return () => {
      if (!isTaken) return;
      isTaken = false;
      this.#count--;
      if (this.#count === 0) this.#onChange(false);
    };
  }
}
