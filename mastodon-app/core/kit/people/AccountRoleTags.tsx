import { Fragment } from "preact";
import { getCurrentAccountID } from "../../storage/accounts.ts";
import { getDomain } from "../../util/domain.ts";

export interface AccountRoleTagsProps {
  roles?: readonly { name: string }[] | null;
  accountId?: string;
  /** Tells which server gave the roles. */
  accountUrl?: string | null;
  /** Leaves out one's own. */
  hideSelf?: boolean;
}

export function AccountRoleTags({ roles, accountId, accountUrl, hideSelf = false }: AccountRoleTagsProps) {
  if (!roles?.length || (hideSelf && accountId === getCurrentAccountID())) return null;
  const domain = accountUrl && getDomain(accountUrl);
  return (
    <>
      {roles.map(({ name }) => (
        <Fragment key={name}>
          {" "}
          <span class="tag collapsed tag-role">
            {name}
            {domain && (
              <>
                {" "}
                <span class="more-insignificant">{domain}</span>
              </>
            )}
          </span>
        </Fragment>
      ))}
    </>
  );
}
