/** The user declined what a plugin asks for: nothing to report. */
export class PermissionsDeclinedError extends Error {
  override name = "PermissionsDeclinedError";

  constructor(message = "User declined permissions") {
    super(message);
  }
}
