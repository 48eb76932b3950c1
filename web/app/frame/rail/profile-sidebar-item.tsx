import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { ArrowBoxRight } from "@velto/ui/components/icons/16px/arrow-box-right";
import { ArrowsRepeatCircle16 } from "@velto/ui/components/icons/16px/arrows-repeat-circle";
import { Macbook16 } from "@velto/ui/components/icons/16px/macbook";
import { Moon16 } from "@velto/ui/components/icons/16px/moon";
import { PersonTwo16 } from "@velto/ui/components/icons/16px/person-two";
import { Sun16 } from "@velto/ui/components/icons/16px/sun";
import { Telephone16 } from "@velto/ui/components/icons/16px/telephone16";
import type { Icon } from "@velto/ui/components/icons/create-icon";
import { SidebarMenuItem } from "@velto/ui/components/sidebar";
import { toastManager } from "@velto/ui/components/toast";
import { useTheme } from "next-themes";
import { pauseDialer } from "@/app/calls/entry/pause-dialer";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { authClient } from "@/lib/auth/auth-client";
import { copyText } from "@/lib/copy-text";
import { waitForSavesAndCalls } from "@/lib/data/save-before-leaving";
import { useFastPart, useFastQuery } from "@/lib/data/queries";
import { dynamic } from "@/lib/navigation/dynamic";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { memberName } from "@/lib/names/member-name";
import { useMemberNames } from "@/lib/names/use-member-names";
import { RailButton } from "./rail-button";
import { type MenuNode, ResponsiveMenu } from "./responsive-menu";
import { soon } from "./switch-organization";

const THEMES: Record<string, { label: string; icon: Icon }> = {
  system: { label: "System", icon: Macbook16 },
  light: { label: "Light", icon: Sun16 },
};
const DARK = { label: "Dark", icon: Moon16 };

function useThemeMenu(): MenuNode {
  const { themes, theme: chosen, resolvedTheme = "", setTheme } = useTheme();
  const { icon: Current } = THEMES[resolvedTheme] ?? DARK;
  return {
    type: "submenu",
    label: "Theme",
    icon: <Current />,
    subItems: themes.map((theme) => {
      const { label, icon: Glyph } = THEMES[theme] ?? DARK;
      return { type: "item", label, icon: <Glyph />, isChosen: theme === chosen, onClick: () => setTheme(theme) };
    }),
  };
}

async function copyPhoneNumber(phoneNumber: string) {
  const { formatPhone } = await import("@velto/utils/phone");
  await copyText(formatPhone(phoneNumber), {
    copied: { type: "success", title: "Phone Number Copied" },
    refused: { type: "error", title: "Couldn't Copy Phone Number", description: "Try copying it again." },
  });
}

async function signOut() {
  try {
    await waitForSavesAndCalls();
  } catch (error) {
    const actionProps = { children: "Sign Out Anyway", onClick: () => void authClient.signOut() };
    return void toastManager.add({
      id: "sign-out",
      type: "error",
      title: "Couldn't Sign Out",
      description: (error as Error).message,
      actionProps,
    });
  }
  // Their other computer would go on showing that the dialer is on, while nobody calls.
  await soon(pauseDialer()).catch(() => undefined);
  await authClient.signOut();
}

const ChangePasswordModal = dynamic(
  async () => {
    const module = await import("@/app/frame/dialogs/change-password-modal");
    return module.ChangePasswordModal;
  },
  { loading: DialogLoading },
);

const openChangePassword = () =>
  globalDialog.openWithPayload({ title: "Change Password", size: "sm", content: <ChangePasswordModal /> });

/** The member's own menu. */
export function ProfileSidebarItem() {
  const self = useFastQuery(api.organizationMemberships.getSelf);
  const phoneNumber = useFastPart(api.sms.viewer, ({ number }) => number?.phoneNumber);
  const theme = useThemeMenu();
  const fullName = memberName(self);
  const name = useMemberNames()(self._id, fullName);
  const items: MenuNode[] = [
    {
      type: "group",
      children: [
        theme,
        ...(phoneNumber
          ? [
              {
                type: "item" as const,
                label: "Copy Phone Number",
                icon: <Telephone16 />,
                onClick: () => void copyPhoneNumber(phoneNumber),
              },
            ]
          : []),
        {
          type: "submenu",
          label: "Account",
          icon: <PersonTwo16 />,
          subItems: [
            { type: "item", label: "Change Password", icon: <ArrowsRepeatCircle16 />, onClick: openChangePassword },
          ],
        },
      ],
    },
    {
      type: "group",
      children: [
        {
          type: "item",
          label: "Sign Out",
          icon: <ArrowBoxRight />,
          onClick: () => void signOut(),
        },
      ],
    },
  ];
  return (
    <SidebarMenuItem>
      <ResponsiveMenu items={items} aria-label={name} render={<RailButton tooltip={name} />}>
        <Avatar color={colorOf(self._id)} className="size-8">
          {self.user.image && <AvatarImage src={self.user.image} width={1024} height={1024} sizes="250px" />}
          <AvatarFallback>{getInitials(fullName)}</AvatarFallback>
        </Avatar>
      </ResponsiveMenu>
    </SidebarMenuItem>
  );
}
