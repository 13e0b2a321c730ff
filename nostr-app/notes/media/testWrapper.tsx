import type { ReactNode } from "react";
import { ContentPolicyProvider } from "../../providers/ContentPolicyProvider.tsx";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";

/** The settings that media follow, for tests. */
export const wrapper = ({ children }: { children: ReactNode }) => (
  <ScreenSizeProvider>
    <UserPreferencesProvider>
      <ContentPolicyProvider>{children}</ContentPolicyProvider>
    </UserPreferencesProvider>
  </ScreenSizeProvider>
);
