import { createStore } from "../../services/util/store.ts";

/** The user has closed the question. There is nothing to tell about it. */
export class PasswordCancelledError extends Error {
  override name = "PasswordCancelledError";
  constructor() {
    super("");
  }
}

export interface PasswordRequest {
  /** Another one for each request. */
  id: number;
  confirm: (password: string) => void;
  cancel: () => void;
}

export type PasswordPrompts = ReturnType<typeof createPasswordPrompts>;

/** Asks for passwords, one after the other. */
export function createPasswordPrompts() {
  const store = createStore<{ waiting: PasswordRequest[] }>({ waiting: [] });
  let lastId = 0;

  return {
    listen: store.listen,
    /** The one to be asked now. */
    getRequest: (): PasswordRequest | undefined => store.get().waiting[0],

    ask(): Promise<string> {
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        const end = () => store.set({ waiting: store.get().waiting.filter((request) => request.id !== id) });
        const request: PasswordRequest = {
          id,
          confirm: (password) => {
            resolve(password);
            end();
          },
          cancel: () => {
            reject(new PasswordCancelledError());
            end();
          },
        };
        store.set({ waiting: [...store.get().waiting, request] });
      });
    },
  };
}
