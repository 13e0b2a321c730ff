/** The network information that some browsers give; no standard type knows it yet. */
declare global {
  interface Navigator {
    readonly connection?: EventTarget & { readonly type?: string };
  }
}

// The core also runs where there is no page, in tests for instance.
const browser: Partial<Navigator> = globalThis.navigator ?? {};

export function isSafariBrowser({ userAgent = "", vendor = "" } = browser): boolean {
  return userAgent.includes("Safari") && vendor.includes("Apple Computer") && !userAgent.includes("Chrome");
}

/** Safari, and all that is built on its engine: every browser and installed client on an iPhone. */
export function hasSafariEngine({ vendor = "" } = browser): boolean {
  return vendor.includes("Apple Computer");
}

export function isTorBrowser({ userAgent = "" } = browser): boolean {
  return userAgent.toLowerCase().includes("torbrowser");
}

/** Whether the browser tells Wi-Fi from a mobile network. */
export function supportsConnectionType({ connection } = browser): boolean {
  return typeof connection?.type === "string";
}
