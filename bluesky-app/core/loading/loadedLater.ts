import { loadOnce } from "./loadOnce.ts";

type Operation = (...args: never[]) => Promise<unknown>;
/** The operations of an object that answer later; its other members aren't there before its code is. */
export type Operations<T> = {
  readonly [Name in keyof T as T[Name] extends Operation ? Name : never]: T[Name];
};

/**
 * The operations of an object whose code comes when one of them is first called. What has to act at once is given in
 * `atOnce`.
 */
export function loadedLater<T extends object, AtOnce extends object = object>(
  load: () => Promise<T>,
  atOnce?: AtOnce,
): Operations<T> & AtOnce {
  let target: T | undefined;
  const getTarget = loadOnce(async () => {
    target = await load();
    return target;
  });
  const call = (object: T, name: string, args: unknown[]): unknown => {
    const operation: unknown = Reflect.get(object, name);
    if (typeof operation !== "function") throw new TypeError(`${name} is not an operation`);
    return operation.apply(object, args);
  };
  const operations = new Map<string, unknown>();
  return new Proxy({ ...atOnce } as Operations<T> & AtOnce, {
    get(given, name) {
      // Whoever awaits the object must not take it for a promise.
      if (typeof name === "symbol" || name === "then") return undefined;
      if (name in given) return Reflect.get(given, name);
      const known = operations.get(name);
      if (known) return known;
      const operation = (...args: unknown[]) =>
        target ? call(target, name, args) : getTarget().then((object) => call(object, name, args));
      operations.set(name, operation);
      return operation;
    },
  });
}
