import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import { chevronRightIconTemplate, circleCheckIconTemplate, userPlusIconTemplate } from "../../core/icons.ts";
import { classnames } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import type { AccountEntry } from "../../network/auth.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { automatedAccountBadgeTemplate, verificationBadgeTemplate } from "../../ui/posts/badges.ts";
import type { LoginState } from "./state.ts";

interface SavedAccountsActions {
  onSelect(account: AccountEntry): void;
  onUseAnotherAccount(): void;
  onBack(): void;
}

const skeletonTemplate = (): TemplateResult => html`
  <span class="login-account-avatar skeleton round"></span>
  <span class="login-account-text">
    <span class="skeleton"></span>
    <span class="skeleton"></span>
  </span>
`;

function identityTemplate(account: AccountEntry, profile: Profile | undefined): TemplateResult {
  const handle = profile?.handle ?? account.handle;
  return html`
    <span class="login-account-avatar">
      ${profile ? avatarTemplate({ author: profile, clickAction: "none" }) : nothing}
    </span>
    <span class="login-account-text">
      <span class="login-account-name">
        <bdi>${profile ? getDisplayName(profile) : (account.handle ?? account.did)}</bdi>
        ${profile ? [verificationBadgeTemplate({ profile }), automatedAccountBadgeTemplate({ profile })] : nothing}
      </span>
      ${handle ? html`<span class="login-account-handle">${formatHandle({ handle })}</span>` : nothing}
      ${account.needsReauth ? html`<span class="login-account-hint">Sign in again</span>` : nothing}
    </span>
  `;
}

function accountTemplate(state: LoginState, account: AccountEntry, onSelect: () => void): TemplateResult {
  const pendingDid = state.$pendingAccountDid.get();
  const profile = state.$savedAccountProfiles.get().get(account.did);
  const isCurrent = state.$currentDid.get() === account.did;
  const name = `@${profile?.handle ?? account.handle ?? account.did}`;
  const sign = isCurrent ? circleCheckIconTemplate() : chevronRightIconTemplate();
  return html`<li>
    <button
      type="button"
      class=${classnames("login-account", { "login-account-reauth": account.needsReauth })}
      aria-label=${isCurrent ? `Continue as ${name} (currently signed in)` : `Sign in as ${name}`}
      ?disabled=${pendingDid !== null}
      @click=${onSelect}
    >
      ${state.$profilesLoading.get() && !profile ? skeletonTemplate() : identityTemplate(account, profile)}
      <span class=${classnames("login-account-sign", { "login-account-current": isCurrent })}>
        ${pendingDid === account.did ? html`<span class="spinner"></span>` : sign}
      </span>
    </button>
  </li>`;
}

export function savedAccountsTemplate(state: LoginState, actions: SavedAccountsActions): TemplateResult {
  const isPending = state.$pendingAccountDid.get() !== null;
  return html`<section class="login-panel" aria-labelledby="login-accounts-title">
    <h2 id="login-accounts-title">Sign in as...</h2>
    <ul class="login-accounts">
      ${repeat(
        state.$savedAccounts.get(),
        (account) => account.did,
        (account) => accountTemplate(state, account, () => actions.onSelect(account)),
      )}
      <li>
        <button type="button" class="login-account" ?disabled=${isPending} @click=${actions.onUseAnotherAccount}>
          <span class="login-account-avatar login-account-add">${userPlusIconTemplate()}</span>
          <span class="login-account-text"><span class="login-account-name">Use another account</span></span>
          <span class="login-account-sign">${chevronRightIconTemplate()}</span>
        </button>
      </li>
    </ul>
    <div class="login-buttons">
      <button type="button" class="rounded-button" ?disabled=${isPending} @click=${actions.onBack}>Back</button>
    </div>
  </section>`;
}
