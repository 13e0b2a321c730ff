import type { KeyValueStore } from "./deviceStore.ts";
import type { SecretKeeper } from "./secretStore.ts";

/** A device for tests: what it holds can be looked at, copied as it is at any moment, and refused. */
export interface TestDevice {
  entries: Map<string, string>;
  secrets: unknown;
  storage: KeyValueStore;
  secretKeeper: SecretKeeper;
}

/** Calls `onWrite` after each write, when a page that closes would leave the device like this. */
export function createTestDevice(
  { entries, secrets }: Partial<Pick<TestDevice, "entries" | "secrets">> = {},
  onWrite: (device: TestDevice) => void = () => {},
): TestDevice {
  const device: TestDevice = {
    entries: new Map(entries),
    secrets: structuredClone(secrets),
    storage: {
      getItem: (key) => device.entries.get(key) ?? null,
      setItem: (key, text) => {
        device.entries.set(key, text);
        onWrite(device);
      },
      removeItem: (key) => {
        device.entries.delete(key);
        onWrite(device);
      },
    },
    secretKeeper: {
      isAvailable: async () => true,
      load: async () => structuredClone(device.secrets),
      save: async (record) => {
        device.secrets = structuredClone(record);
        onWrite(device);
      },
    },
  };
  return device;
}
