import { createContext, useContext } from "react";

export const PageActiveContext = createContext(false);

/** Whether the page that asks is the current one on view: only then do its lists follow the network. */
export const usePageActive = () => useContext(PageActiveContext);
