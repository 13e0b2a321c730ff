/** What every page of the login dialog is given. */
export interface LoginFormProps {
  /** Back to the ways to log in. */
  back: () => void;
  onLoginSuccess: () => void;
}
