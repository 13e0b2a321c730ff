import { createContext } from "preact";
import { useContext } from "preact/hooks";

const LoggedIn = createContext(false);

/** Tells everything inside whether the page speaks for an account. */
export const LoggedInProvider = LoggedIn.Provider;

export function useLoggedIn(): boolean {
  return useContext(LoggedIn);
}
