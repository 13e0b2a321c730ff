import { ReactiveStore, Signal } from "../../core/signals.ts";
import type { Profile } from "../../core/wire.ts";
import type { AccountEntry } from "../../network/auth.ts";
import { createAppViewFields } from "../shared/appViewChoice.ts";

export type LoginState = ReturnType<typeof createLoginState>;

export function createLoginState() {
  return Object.assign(new ReactiveStore("loginView"), createAppViewFields(), {
    $loading: new Signal.State(false),
    $errorMessage: new Signal.State<string | null>(null),
    /** What the user can do about the error, where that is known. */
    $errorAdvice: new Signal.State<string | null>(null),
    $savedAccounts: new Signal.State<AccountEntry[]>([]),
    $savedAccountProfiles: new Signal.State<ReadonlyMap<string, Profile>>(new Map()),
    $profilesLoading: new Signal.State(true),
    $pendingAccountDid: new Signal.State<string | null>(null),
    $currentDid: new Signal.State<string | null>(null),
    $forceShowForm: new Signal.State(false),
  });
}
