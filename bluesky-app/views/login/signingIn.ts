import { DEFAULT_HANDLE_DOMAIN } from "../../core/config.ts";
import { getSignInName } from "../../core/dataHelpers.ts";
import { validateReturnToParam } from "../../core/navigation.ts";
import { redirectTo } from "../../core/pageLife/leavePage.ts";
import { isValidAppViewConfig, setAppViewConfig } from "../../network/appViewConfig.ts";
import {
  type AccountEntry,
  type Auth,
  BasicAuthProvider,
  getLoginErrorAdvice,
  getLoginErrorMessage,
} from "../../network/auth.ts";
import { resolveSelectedAppViewConfig } from "../shared/appViewChoice.ts";
import type { LoginState } from "./state.ts";

function getCurrentReturnTo(): string | null {
  return validateReturnToParam(new URLSearchParams(window.location.search).get("returnTo")) ?? null;
}

/**
 * Names that were copied or completed by a keyboard come with spaces and marks that nobody sees, those from Japanese and
 * Chinese ones with wide letters and a full stop of their own.
 */
const cleanName = (typed: string): string =>
  typed
    .normalize("NFKC")
    .replaceAll("。", ".")
    .replace(/\p{Cf}/gu, "")
    .trim();

/** The network knows "müller.example" by the letters that stand for it in addresses. */
function encodeDomain(domain: string): string {
  const isForeign = /\P{ASCII}/u.test(domain) && !domain.includes("@") && URL.canParse(`https://${domain}`);
  return isForeign ? new URL(`https://${domain}`).hostname : domain;
}

/** A username without a domain is one under the network's own. Whoever has lost theirs can still give their DID. */
function completeHandle(typed: string): string {
  if (typed.startsWith("did:")) return typed;
  const handle = typed.includes(".") ? typed : `${typed}.${DEFAULT_HANDLE_DOMAIN}`;
  return encodeDomain(handle.startsWith("@") ? handle.slice(1) : handle);
}

interface Dependencies {
  auth: Auth;
  state: LoginState;
  showError: (message: string, advice?: string | null) => void;
}

/** Signs in with what the form holds, or as a saved account, and leaves for the page that was asked for. */
export class SigningIn {
  readonly #auth: Auth;
  readonly #state: LoginState;
  readonly #showError: Dependencies["showError"];
  /** Ended by the next try, and when the user leaves this screen or the browser this page. */
  #latestTry = new AbortController();

  constructor({ auth, state, showError }: Dependencies) {
    this.#auth = auth;
    this.#state = state;
    this.#showError = showError;
  }

  get asksForPassword(): boolean {
    return this.#auth.provider instanceof BasicAuthProvider;
  }

  #beginTry(): AbortSignal {
    this.#latestTry.abort();
    this.#latestTry = new AbortController();
    return this.#latestTry.signal;
  }

  async handleSubmit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const { $loading } = this.#state;
    if (!(event.currentTarget instanceof HTMLFormElement) || $loading.get()) return;
    const form = new FormData(event.currentTarget);
    const config = resolveSelectedAppViewConfig(this.#state);
    if (!isValidAppViewConfig(config)) {
      this.#showError("Invalid App View configuration");
      return;
    }
    $loading.set(true);
    const signal = this.#beginTry();
    const typed = cleanName(String(form.get("handle") ?? ""));
    try {
      setAppViewConfig(config);
      const handle = completeHandle(typed);
      const returnTo = getCurrentReturnTo();
      const secret = { handle, password: String(form.get("password") ?? ""), signal };
      await this.#auth.login(this.asksForPassword ? secret : { handle, returnTo, signal });
      if (!signal.aborted) await redirectTo(returnTo ?? "/");
    } catch (error) {
      if (signal.aborted) return;
      this.#showError(getLoginErrorMessage(error), getLoginErrorAdvice(error, typed));
      $loading.set(false);
    }
  }

  async handleSelectAccount(account: AccountEntry): Promise<void> {
    const { $pendingAccountDid, $currentDid, $savedAccountProfiles } = this.#state;
    if ($pendingAccountDid.get() !== null) return;
    const returnTo = getCurrentReturnTo();
    if (account.did === $currentDid.get()) {
      await redirectTo(returnTo ?? "/");
      return;
    }
    $pendingAccountDid.set(account.did);
    const signal = this.#beginTry();
    try {
      if (account.needsReauth) {
        const handle = getSignInName(account, $savedAccountProfiles.get().get(account.did));
        await this.#auth.login({ handle, did: account.did, returnTo, signal });
      } else {
        await this.#auth.provider.switchToAccount?.(account.did);
      }
      if (!signal.aborted) await redirectTo(returnTo ?? "/");
    } catch (error) {
      if (signal.aborted) return;
      $pendingAccountDid.set(null);
      this.#showError(getLoginErrorMessage(error), getLoginErrorAdvice(error));
    }
  }

  endVisit(): void {
    this.#latestTry.abort();
    this.#state.$loading.set(false);
    this.#state.$pendingAccountDid.set(null);
  }
}
