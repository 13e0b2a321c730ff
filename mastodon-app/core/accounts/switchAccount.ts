import { forgetAnswers } from "../api/forgetAnswers.ts";
import {
  type AccountRecord,
  getCurrentAccount,
  isStandalone,
  OPENED_FOR,
  setCurrentAccountID,
} from "../storage/accounts.ts";
import { session } from "../storage/keyValueStorage.ts";
import { getClientAddress } from "../util/clientAddress.ts";

/** Loads the page again, unless the user is asked whether to leave what is being written, and stays. */
function reload(onStay: () => void): void {
  let isAsked = false;
  const noteQuestion = (event: Event) => {
    isAsked = event.defaultPrevented;
  };
  addEventListener("beforeunload", noteQuestion, { once: true });
  const handleStay = () => isAsked && onStay();
  if (globalThis.navigation) {
    navigation.addEventListener("navigate", ({ signal }) => signal.addEventListener("abort", handleStay), {
      once: true,
    });
  } else {
    // Whoever goes on with this page has stayed.
    addEventListener("pointerdown", handleStay, { once: true, capture: true });
    addEventListener("keydown", handleStay, { once: true, capture: true });
  }
  location.reload();
}

/** The page is loaded again and speaks for this account, where it stands or at another route. */
export async function switchTo({ info, instanceURL }: AccountRecord, route?: string): Promise<void> {
  const before = getCurrentAccount();
  setCurrentAccountID(info.id, instanceURL);
  await forgetAnswers();
  if (route) location.hash = route;
  // Any later load would change the account unasked.
  reload(() => before && setCurrentAccountID(before.info.id, before.instanceURL));
}

export function openInNewTab({ info, instanceURL }: AccountRecord, route = ""): void {
  const address = getClientAddress();
  address.search = String(new URLSearchParams({ account: info.id, instance: instanceURL }));
  address.hash = route;
  // The new tab begins with a copy of this storage.
  session.set(OPENED_FOR, `${info.id}@${instanceURL}`);
  window.open(address, "_blank");
  session.del(OPENED_FOR);
}

/** Shows a route as another account of the user: beside this page, or in its place where an installed app has no tabs. */
export function openAs(account: AccountRecord, route: string): void {
  if (isStandalone()) void switchTo(account, route);
  else openInNewTab(account, route);
}
