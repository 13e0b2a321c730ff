import { useState } from "preact/hooks";
import { clientApi } from "../api/clients.ts";
import { supportsNativeQuote } from "../api/features.ts";
import { writeForCertain } from "../api/writeForCertain.ts";
import { RichText } from "../i18n/RichText.tsx";
import { type Message, msg, t } from "../i18n/t.ts";
import { Icon } from "../kit/icons/Icon.tsx";
import { showToastNotice } from "../kit/toasts/showToastNotice.ts";
import { getPreferences, type Preferences, setPreferences } from "../storage/preferences.ts";
import { serverURL } from "../util/serverURL.ts";

type DefaultVisibility = "public" | "unlisted" | "private";

const VISIBILITIES: [value: DefaultVisibility, label: Message][] = [
  ["public", msg("Public")],
  ["unlisted", msg("Quiet public")],
  ["private", msg("Followers")],
];
const QUOTE_POLICIES: [value: string, label: Message][] = [
  ["public", msg("Anyone can quote")],
  ["followers", msg("Your followers can quote")],
  ["nobody", msg("Only you can quote")],
];

interface ServerChoiceProps {
  id: string;
  label: string;
  value: string;
  options: [value: string, label: Message][];
  disabled?: boolean;
  /** Fails when the server has not taken it. */
  save: (value: string) => Promise<void>;
}

/** A choice that lies on the server: it shows the old value again when that didn't take the new one. */
function ServerChoice({ id, label, value, options, disabled = false, save }: ServerChoiceProps) {
  const [pending, setPending] = useState<string | null>(null);

  async function handleChange({ currentTarget }: { currentTarget: HTMLSelectElement }) {
    setPending(currentTarget.value);
    await save(currentTarget.value);
    setPending(null);
  }

  return (
    <li class="setting">
      <label for={id}>
        {label} <Icon icon="cloud" alt={t("Synced")} class="insignificant" />
      </label>
      <select
        id={id}
        value={pending ?? value}
        disabled={disabled || pending !== null}
        onChange={handleChange}
      >
        {options.map(([option, text]) => (
          <option key={option} value={option} selected={option === (pending ?? value)}>
            {t(text)}
          </option>
        ))}
      </select>
    </li>
  );
}

/** How new posts begin. The user's server keeps it for all their clients. */
export function PostingSection() {
  const { masto, instance } = clientApi();
  const [preferences, setKnown] = useState<Preferences>(getPreferences);
  const visibility = preferences["posting:default:visibility"] ?? "public";
  const isPrivate = visibility === "private";

  /** Other members may have changed since the sheet was opened. */
  function keep(change: Preferences) {
    const merged = { ...getPreferences(), ...change };
    setPreferences(merged);
    setKnown(merged);
  }

  async function saveVisibility(chosen: string) {
    const [value = "public"] = VISIBILITIES.find(([option]) => option === chosen) ?? [];
    try {
      await writeForCertain(() => masto.v1.accounts.updateCredentials({ source: { privacy: value } }));
      // Some servers say yes and keep nothing: later posts would begin as before.
      const told = await masto.v1.preferences.fetch().catch(() => undefined);
      const kept = told?.["posting:default:visibility"]?.toLowerCase() ?? value;
      if (kept !== value) throw new Error("The server has kept another visibility");
      keep({ "posting:default:visibility": value });
      showToastNotice(t("Default visibility updated"));
    } catch {
      alert(t("Failed to update default visibility"));
    }
  }

  async function savePolicy(value: string) {
    try {
      // The client's types don't know this member yet.
      const source: object = { quotePolicy: value };
      await writeForCertain(() => masto.v1.accounts.updateCredentials({ source }));
      keep({ "posting:default:quote_policy": value });
      showToastNotice(t("Quote settings updated"));
    } catch {
      alert(t("Failed to update quote settings"));
    }
  }

  return (
    <>
      <h3>{t("Posting")}</h3>
      <ul>
        <ServerChoice
          id="posting-privacy-field"
          label={t("Default visibility")}
          value={visibility}
          options={VISIBILITIES}
          save={saveVisibility}
        />
        {supportsNativeQuote() && (
          <ServerChoice
            id="posting-quote-policy-field"
            label={t("Quote settings")}
            value={isPrivate ? "nobody" : (preferences["posting:default:quote_policy"] ?? "public")}
            options={QUOTE_POLICIES}
            disabled={isPrivate}
            save={savePolicy}
          />
        )}
      </ul>
      <p class="setting-note">
        <Icon icon="cloud" /> {t("Synced to your server's settings.")}{" "}
        <RichText
          text="<0>Go to your server ({instance}) for more settings.</0>"
          values={{ instance }}
          components={[
            <a key="0" class="text-link" href={`${serverURL(instance)}/`} target="_blank" rel="noopener" />,
          ]}
        />
      </p>
    </>
  );
}
