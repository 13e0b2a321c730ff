import { type ReactNode, Suspense, useDeferredValue } from "react";

interface AfterPressProps {
  /** Stands there meanwhile, and as long as the code of the children is on its way. */
  placeholder: ReactNode;
  children: ReactNode;
}

/** For what takes long to draw in a window that opens: the window answers the press, and this follows. */
export function AfterPress({ placeholder, children }: AfterPressProps) {
  const isDue = useDeferredValue(true, false);
  return <Suspense fallback={placeholder}>{isDue ? children : placeholder}</Suspense>;
}
