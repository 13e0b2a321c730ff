import { html, nothing, render } from "lit-html";
import { AppViewConfig } from "../../core/config.ts";
import { onStay } from "../../core/pageLife/leavePage.ts";
import { bindPageTitle, onPageHide, onPageShow, pageEffect, whileActive } from "../../core/router.ts";
import { raf } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { getAppViewConfig } from "../../network/appViewConfig.ts";
import { confirmSignInFailure } from "../../network/auth/signInFailure.ts";
import type { AccountEntry, Auth } from "../../network/auth.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { loginFormTemplate } from "./form.ts";
import { savedAccountsTemplate } from "./savedAccounts.ts";
import { sceneryTemplate } from "./scenery.ts";
import { SigningIn } from "./signingIn.ts";
import { createLoginState, type LoginState } from "./state.ts";

function getQuery(): URLSearchParams {
  return new URLSearchParams(window.location.search);
}

/** Takes the failure that the sign-in page of the account's server has sent along out of the address. */
function takeErrorMessageFromAddress(): string | null {
  const url = new URL(window.location.href);
  const message = url.searchParams.get("error_message");
  if (message === null) return null;
  url.searchParams.delete("error_message");
  window.history.replaceState(window.history.state, "", url.href);
  return confirmSignInFailure(message);
}

/** Signs somebody in, by name or as an account that this device knows. */
export async function loginView({ root, router, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireNoAuth();

  const state = createLoginState();
  const isAdvancedOpen = getAppViewConfig().id !== AppViewConfig.BLUESKY.id;
  const hasManyAccounts = auth.supportsMultipleAccounts();
  const signingIn = new SigningIn({ auth, state, showError });

  const isListVisible = () =>
    !state.$forceShowForm.get() && hasManyAccounts && state.$savedAccounts.get().length > 0;

  function showError(message: string | null, advice: string | null = null): void {
    state.$errorMessage.set(message);
    state.$errorAdvice.set(advice);
    if (message !== null) revealError();
  }

  /** Below a long list of accounts nobody would see it. */
  async function revealError(): Promise<void> {
    await raf();
    root.querySelector(".login-error")?.scrollIntoView({ block: "nearest" });
  }

  async function focusHandleInput({ clear = false } = {}): Promise<void> {
    await raf();
    await raf();
    const input = root.querySelector<HTMLInputElement>("input[name=handle]");
    if (!input) return;
    if (clear) input.value = "";
    input.focus();
  }

  function handleUseAnotherAccount(): void {
    if (state.$pendingAccountDid.get() !== null) return;
    state.$forceShowForm.set(true);
    focusHandleInput({ clear: true });
  }

  function handleBack(): void {
    if (state.$forceShowForm.get() && state.$savedAccounts.get().length > 0) {
      state.$forceShowForm.set(false);
      showError(null);
    } else {
      router.back({ fallbackRoute: "/" });
    }
  }

  bindPageTitle(root, () => "Sign in");

  pageEffect(root, () => {
    const accounts = state.$savedAccounts.get();
    if (accounts.length > 0) loadProfiles(accounts, state, dataLayer);
  });

  pageEffect(root, () => {
    const isListShown = isListVisible();
    const errorMessage = state.$errorMessage.get();
    render(
      html`<main class="login">
        ${introTemplate()}
        <div class="login-main">
          ${
            isListShown
              ? savedAccountsTemplate(state, {
                  onSelect: (account) => signingIn.handleSelectAccount(account),
                  onUseAnotherAccount: handleUseAnotherAccount,
                  onBack: handleBack,
                })
              : nothing
          }
          ${loginFormTemplate(state, {
            hidden: isListShown,
            asksForPassword: signingIn.asksForPassword,
            isAdvancedOpen,
            onSubmit: (event) => signingIn.handleSubmit(event),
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
    if (getQuery().get("addAccount") === "1") state.$forceShowForm.set(true);
    if (hasManyAccounts) await loadSavedAccounts(state, auth);
    if (!isListVisible()) await focusHandleInput();
  });

  const endVisit = () => signingIn.endVisit();
  onPageHide(root, endVisit);
  whileActive(root, () => onStay(endVisit));
}

const introTemplate = () => html`<header class="login-intro">
  ${sceneryTemplate()}
  <div class="login-title">
    <svg class="login-mark" viewBox="0 0 24 24" aria-hidden="true">
      <path d="M4 6h16M12 6v13M7 11c2 0 3.5-2 5-5 1.5 3 3 5 5 5" />
    </svg>
    <h1>Sign in</h1>
    <h2><small>to</small> TAVREL</h2>
  </div>
</header>`;

async function loadSavedAccounts(state: LoginState, auth: Auth): Promise<void> {
  state.$currentDid.set((await auth.getSession())?.did ?? null);
  state.$savedAccounts.set(await auth.listAccounts());
}

async function loadProfiles(
  accounts: readonly AccountEntry[],
  state: LoginState,
  { declarative }: DataLayer,
): Promise<void> {
  try {
    const profiles = await declarative.ensureDetailedProfiles(accounts.map(({ did }) => did));
    const byDid = new Map<string, Profile>();
    for (const profile of profiles) if (profile) byDid.set(profile.did, profile);
    state.$savedAccountProfiles.set(byDid);
  } catch {
    // The rows show what is stored of the accounts.
  }
  state.$profilesLoading.set(false);
}
