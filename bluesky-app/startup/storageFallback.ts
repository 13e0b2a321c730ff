/** Holds what the page stores for as long as it stands. */
class MemoryStorage implements Storage {
  readonly #values = new Map<string, string>();

  get length(): number {
    return this.#values.size;
  }
  key(index: number): string | null {
    return [...this.#values.keys()][index] ?? null;
  }
  getItem(key: string): string | null {
    return this.#values.get(String(key)) ?? null;
  }
  setItem(key: string, value: string): void {
    this.#values.set(String(key), String(value));
  }
  removeItem(key: string): void {
    this.#values.delete(String(key));
  }
  clear(): void {
    this.#values.clear();
  }
}

/** Browsers that refuse cookies throw at the mere mention of a store; a visitor wants to read all the same. */
export function replaceRefusedStorage(): void {
  for (const name of ["localStorage", "sessionStorage"] as const) {
    try {
      void window[name].length;
    } catch {
      Object.defineProperty(window, name, { value: new MemoryStorage(), configurable: true });
    }
  }
}
