declare global {
  /** `main` has completed. */
  var hasLoaded: boolean;
  /** Start-up has failed; only a reload of the page leaves this state. */
  var hasErrored: boolean;
  /** Whatever the client loads later on is there without the network too. */
  var hasAllModules: boolean | undefined;
  /** Fulfilled when that is so. */
  var allModules: Promise<void> | undefined;
  var showLoadingState: () => void;
  var showErrorState: () => void;
}

/** The element into which the client draws. */
export function getAppRoot(): HTMLElement {
  const root = document.getElementById("app-root");
  if (!root) throw new Error("The page has no app-root element");
  return root;
}
