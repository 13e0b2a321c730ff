/*
 * Offers the two forms for a private key as tabs, starting with the plain one. It holds no state
 * of its own and gives the same props to both, so going back and reporting success lead to the
 * same place from either.
 */
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../ui/controls/Tabs.tsx";
import type { LoginFormProps } from "./loginForm.ts";
import { NcryptsecLogin } from "./NcryptsecLogin.tsx";
import { NsecLogin } from "./NsecLogin.tsx";
import "./PrivateKeyLogin.css";

/** Logs in with a key, plain or encrypted. */
export function PrivateKeyLogin(props: LoginFormProps) {
  return (
    <Tabs defaultValue="nsec" className="private-key-login">
      <TabsList>
        <TabsTrigger value="nsec">nsec</TabsTrigger>
        <TabsTrigger value="ncryptsec">ncryptsec</TabsTrigger>
      </TabsList>
      <TabsContent value="nsec">
        <NsecLogin {...props} />
      </TabsContent>
      <TabsContent value="ncryptsec">
        <NcryptsecLogin {...props} />
      </TabsContent>
    </Tabs>
  );
}
