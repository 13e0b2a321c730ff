/*
 * Runs the sign-in screen: a list of accounts saved on the device, or a form for a handle, with
 * errors shown below either. The handlers write to the signals of one state object, and an effect
 * renders from these. Submitting the form and choosing an account that needs a login or a switch
 * both start a try with its own abort signal; after awaiting, they act on the result only while
 * that signal is still live. A try that succeeds ends in a redirect, and leaving the screen ends
 * whichever is running.
 */
import { html, nothing, render } from "lit-html";
import {
  CUSTOM_APP_VIEW_CONFIG_ID,
  getAppViewConfig,
  isValidAppViewConfig,
  setAppViewConfig,
} from "../appViewConfig.ts";
import { redirectTo } from "../auth/leavePage.ts";
import { confirmSignInFailure } from "../auth/signInFailure.ts";
import { type AccountEntry, BasicAuthProvider, getLoginErrorAdvice, getLoginErrorMessage } from "../auth.ts";
import { AppViewConfig, DEFAULT_APP_VIEW_CONFIGS, DEFAULT_HANDLE_DOMAIN } from "../config.ts";
import { hasValidHandle } from "../dataHelpers.ts";
import { validateReturnToParam } from "../navigation.ts";
import { bindPageTitle, bindToPage, onPageHide, onPageShow, pageEffect } from "../router.ts";
import { raf } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";
import type { Profile } from "../wire.ts";
import { loginFormTemplate } from "./login/form.ts";
import { savedAccountsTemplate } from "./login/savedAccounts.ts";
import { sceneryTemplate } from "./login/scenery.ts";
import { createLoginState, type LoginState } from "./login/state.ts";

function getQuery(): URLSearchParams {
  return new URLSearchParams(window.location.search);
}

function getCurrentReturnTo(): string | null {
  return validateReturnToParam(getQuery().get("returnTo")) ?? null;
}

/** A username without a domain is one under the network's own. */
function completeHandle(typed: string): string {
  const handle = typed.includes(".") ? typed : `${typed}.${DEFAULT_HANDLE_DOMAIN}`;
  return handle.startsWith("@") ? handle.slice(1) : handle;
}

function resolveSelectedAppViewConfig(state: LoginState) {
  const selection = state.$appViewSelection.get();
  if (selection === CUSTOM_APP_VIEW_CONFIG_ID) {
    return {
      id: selection,
      appViewServiceDid: state.$customAppViewServiceDid.get().trim(),
      chatServiceDid: state.$customChatServiceDid.get().trim(),
    };
  }
  return DEFAULT_APP_VIEW_CONFIGS.find(({ id }) => id === selection) ?? AppViewConfig.BLUESKY;
}

/** Takes the failure that the sign-in page of the account's server has sent along out of the address. */
function takeErrorMessageFromAddress(): string | null {
  const url = new URL(window.location.href);
  const message = url.searchParams.get("error_message");
  if (message === null) return null;
  url.searchParams.delete("error_message");
  // Replaces the history entry and keeps its state, so a reload does not find the message again.
  window.history.replaceState(window.history.state, "", url.href);
  return confirmSignInFailure(message);
}

export async function loginView({ root, router, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireNoAuth();

  const state = createLoginState();
  // Whoever uses another App View than the default finds the advanced section open. Read once, so
  // a choice made on this screen does not move it.
  const isAdvancedOpen = getAppViewConfig().id !== AppViewConfig.BLUESKY.id;
  const asksForPassword = auth.provider instanceof BasicAuthProvider;
  const hasManyAccounts = auth.supportsMultipleAccounts();
  /** Ended by the next try, and when the user leaves this screen or the browser this page. */
  let latestTry = new AbortController();
  function beginTry(): AbortSignal {
    latestTry.abort();
    latestTry = new AbortController();
    return latestTry.signal;
  }

  // Called inside the render effect, this also makes the effect depend on the signals it reads.
  // For the list to show, the form must not be forced, several accounts must be supported, and one
  // must be saved.
  const isListVisible = () =>
    !state.$forceShowForm.get() && hasManyAccounts && state.$savedAccounts.get().length > 0;

  function showError(message: string | null, advice: string | null = null): void {
    state.$errorMessage.set(message);
    state.$errorAdvice.set(advice);
    if (message !== null) revealError();
  }

  /** Below a long list of accounts nobody would see it. */
  async function revealError(): Promise<void> {
    // The message is in the page after the effect has rendered, so the lookup waits a frame.
    await raf();
    root.querySelector(".login-error")?.scrollIntoView({ block: "nearest" });
  }

  async function focusHandleInput({ clear = false } = {}): Promise<void> {
    // A hidden field cannot take the focus, so the form gets two frames in which to be shown.
    await raf();
    await raf();
    const input = root.querySelector<HTMLInputElement>("input[name=handle]");
    if (!input) return;
    // The template binds no value to this field, so a later render leaves the clearing, and what
    // is typed, alone.
    if (clear) input.value = "";
    input.focus();
  }

  async function handleSubmit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    // Read before the first await, because currentTarget is reset once the event has been
    // dispatched. The loading check covers a second submit before the button is rendered as
    // disabled.
    if (!(event.currentTarget instanceof HTMLFormElement) || state.$loading.get()) return;
    const form = new FormData(event.currentTarget);
    const config = resolveSelectedAppViewConfig(state);
    if (!isValidAppViewConfig(config)) {
      showError("Invalid App View configuration");
      return;
    }
    state.$loading.set(true);
    const signal = beginTry();
    const typed = String(form.get("handle") ?? "");
    try {
      // Stored before the login, so the chosen App View is in place for it and stays after a
      // failure.
      setAppViewConfig(config);
      const handle = completeHandle(typed);
      const returnTo = getCurrentReturnTo();
      const secret = { handle, password: String(form.get("password") ?? ""), signal };
      await auth.login(asksForPassword ? secret : { handle, returnTo, signal });
      // $loading stays true after success, which keeps the button disabled while the browser
      // leaves.
      if (!signal.aborted) await redirectTo(returnTo ?? "/");
    } catch (error) {
      // An ended try must not touch $loading: a newer one may have set it, and its button would
      // come free too early.
      if (signal.aborted) return;
      showError(getLoginErrorMessage(error), getLoginErrorAdvice(error, typed));
      state.$loading.set(false);
    }
  }

  async function handleSelectAccount(account: AccountEntry): Promise<void> {
    if (state.$pendingAccountDid.get() !== null) return;
    const returnTo = getCurrentReturnTo();
    if (account.did === state.$currentDid.get()) {
      await redirectTo(returnTo ?? "/");
      return;
    }
    state.$pendingAccountDid.set(account.did);
    const signal = beginTry();
    try {
      if (account.needsReauth) {
        const profile = state.$savedAccountProfiles.get().get(account.did);
        const knownHandle = profile && hasValidHandle(profile) ? profile.handle : account.handle;
        await auth.login({ handle: knownHandle ?? account.did, returnTo, signal });
      } else {
        await auth.provider.switchToAccount?.(account.did);
      }
      if (!signal.aborted) await redirectTo(returnTo ?? "/");
    } catch (error) {
      if (signal.aborted) return;
      // Frees the rows again after a failure. After success they stay locked until the page is
      // gone.
      state.$pendingAccountDid.set(null);
      showError(getLoginErrorMessage(error), getLoginErrorAdvice(error));
    }
  }

  function handleUseAnotherAccount(): void {
    if (state.$pendingAccountDid.get() !== null) return;
    state.$forceShowForm.set(true);
    focusHandleInput({ clear: true });
  }

  function handleBack(): void {
    // From a form opened over saved accounts, Back returns to the list and takes the form's error
    // away.
    if (state.$forceShowForm.get() && state.$savedAccounts.get().length > 0) {
      state.$forceShowForm.set(false);
      showError(null);
    } else {
      router.go("/");
    }
  }

  async function loadSavedAccounts(): Promise<void> {
    if (!hasManyAccounts) return;
    // Set before the accounts, so that the list already knows the current one when it first
    // appears.
    state.$currentDid.set((await auth.getSession())?.did ?? null);
    state.$savedAccounts.set(await auth.listAccounts());
  }

  async function loadProfiles(accounts: AccountEntry[]): Promise<void> {
    try {
      const profiles = await dataLayer.declarative.ensureDetailedProfiles(accounts.map(({ did }) => did));
      const byDid = new Map<string, Profile>();
      // The answer can hold empty places, so profiles are matched to accounts by DID and not by
      // position.
      for (const profile of profiles) if (profile) byDid.set(profile.did, profile);
      state.$savedAccountProfiles.set(byDid);
    } catch {
      // The rows show what is stored of the accounts.
    }
    state.$profilesLoading.set(false);
  }

  bindPageTitle(root, () => "Sign in");

  pageEffect(root, () => {
    const accounts = state.$savedAccounts.get();
    if (accounts.length > 0) loadProfiles(accounts);
  });

  pageEffect(root, () => {
    const isListShown = isListVisible();
    const errorMessage = state.$errorMessage.get();
    render(
      html`<main class="login">
        <header class="login-intro">
          ${sceneryTemplate()}
          <div class="login-title">
            <svg class="login-mark" viewBox="0 0 24 24" aria-hidden="true">
              <path d="M4 6h16M12 6v13M7 11c2 0 3.5-2 5-5 1.5 3 3 5 5 5" />
            </svg>
            <h1>Sign in</h1>
            <h2><small>to</small> TAVREL</h2>
          </div>
        </header>
        <div class="login-main">
          ${
            isListShown
              ? savedAccountsTemplate(state, {
                  onSelect: handleSelectAccount,
                  onUseAnotherAccount: handleUseAnotherAccount,
                  onBack: handleBack,
                })
              : nothing
          }
          ${loginFormTemplate(state, {
            hidden: isListShown,
            asksForPassword,
            isAdvancedOpen,
            onSubmit: handleSubmit,
            onBack: handleBack,
          })}
          <div class="login-error-area" role="alert">
            ${
              errorMessage === null
                ? nothing
                : html`<p class="login-error">
                    <strong>${errorMessage}</strong>
                    ${state.$errorAdvice.get() ?? nothing}
                  </p>`
            }
          </div>
        </div>
      </main>`,
      root,
    );
  });

  onPageShow(root, async ({ action }) => {
    if (action === "restore") return;
    const errorMessage = takeErrorMessageFromAddress();
    if (errorMessage !== null) showError(errorMessage);
    // Set before the accounts arrive, so the list does not flash up ahead of the form.
    if (getQuery().get("addAccount") === "1") state.$forceShowForm.set(true);
    await loadSavedAccounts();
    if (!isListVisible()) await focusHandleInput();
  });

  function endVisit(): void {
    // The ended try returns without resetting anything, so both flags are cleared here.
    latestTry.abort();
    state.$loading.set(false);
    state.$pendingAccountDid.set(null);
  }
  onPageHide(root, endVisit);
  // A page kept in the browser's back/forward cache returns with its old state, where a button
  // could still be disabled by a try that led away.
  bindToPage(root, window, "pageshow", (event: PageTransitionEvent) => {
    if (event.persisted) endVisit();
  });
}
