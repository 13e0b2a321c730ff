/** The password session's tokens can't be renewed: the account has to sign in again. */
export class RefreshTokenError extends Error {
  /** The refused refresh; null when the account has signed out elsewhere. */
  readonly res: Response | null;

  constructor(res: Response | null) {
    super("Refresh token error");
    this.res = res;
  }
}

export class InvalidUsernameError extends Error {
  override name = "InvalidUsernameError";

  constructor() {
    super("Invalid username");
  }
}

export class AuthError extends Error {
  override name = "AuthError";

  constructor(cause: Error) {
    super(`Invalid authorization URL: ${cause.message}`);
  }
}

/** The data server refuses a password sign-in. */
export class LoginFailedError extends Error {
  readonly status: number;
  /** The server's name for the reason, such as "AuthFactorTokenRequired". */
  readonly reason: string | null;

  constructor(status: number, reason: string | null) {
    super("Login failed");
    this.status = status;
    this.reason = reason;
  }
}
