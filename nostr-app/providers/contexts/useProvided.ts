import { type Context, useContext } from "react";

/** The value of a provider; fails with `message` outside it. */
export function useProvided<T>(context: Context<T | undefined>, message: string): T {
  const value = useContext(context);
  if (value === undefined) throw new Error(message);
  return value;
}
