import { CUSTOM_APP_VIEW_CONFIG_ID, getAppViewConfig } from "../../appViewConfig.ts";
import type { AccountEntry } from "../../auth.ts";
import { ReactiveStore, Signal } from "../../signals.ts";
import type { Profile } from "../../wire.ts";

export type LoginState = ReturnType<typeof createLoginState>;

export function createLoginState() {
  const { id, appViewServiceDid, chatServiceDid } = getAppViewConfig();
  const isCustom = id === CUSTOM_APP_VIEW_CONFIG_ID;
  return Object.assign(new ReactiveStore("loginView"), {
    $loading: new Signal.State(false),
    $errorMessage: new Signal.State<string | null>(null),
    /** What the user can do about the error, where that is known. */
    $errorAdvice: new Signal.State<string | null>(null),
    $appViewSelection: new Signal.State<string>(id),
    $customAppViewServiceDid: new Signal.State(isCustom ? appViewServiceDid : ""),
    $customChatServiceDid: new Signal.State(isCustom ? chatServiceDid : ""),
    $savedAccounts: new Signal.State<AccountEntry[]>([]),
    $savedAccountProfiles: new Signal.State<ReadonlyMap<string, Profile>>(new Map()),
    $profilesLoading: new Signal.State(true),
    $pendingAccountDid: new Signal.State<string | null>(null),
    $currentDid: new Signal.State<string | null>(null),
    $forceShowForm: new Signal.State(false),
  });
}
