import { createContext, type ReactNode } from "react";

/** What opens the account panel on a small screen. The shell hands it in. */
export const AccountButtonContext = createContext<ReactNode>(null);
