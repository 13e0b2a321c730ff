import { createContext, useContext } from "react";

export const PageActiveContext = createContext(false);

/** Whether the page that asks is the current one on view: only then do its lists follow the network. */
export const usePageActive = () => useContext(PageActiveContext);

export const PageChosenContext = createContext(true);

/** Whether the primary page that asks is the chosen one, also while others lie above it. Says so once it shows. */
export const usePageChosen = () => useContext(PageChosenContext);
