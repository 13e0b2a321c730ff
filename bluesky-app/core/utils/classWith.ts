/**
 * A class to extend whose members are what `createMembers` gives: for an object whose operations are written in
 * families, a file each. A class can't declare members that are computed, so the compiler is told of them here.
 */
export function classWith<Args extends unknown[], Members extends object>(
  createMembers: (...args: Args) => Members,
  Base: new () => object = Object,
): new (
  ...args: Args
) => Members {
  return class extends Base {
    constructor(...args: Args) {
      super();
      Object.assign(this, createMembers(...args));
    }
  } as unknown as new (
    ...args: Args
  ) => Members;
}
