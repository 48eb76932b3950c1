import { Callout, CalloutText, CalloutTitle } from "@velto/ui/components/callout";
import { Button } from "@velto/ui/components/button";
import { Checkbox, CHECKBOX_COLORS } from "@velto/ui/components/checkbox";
import { Description, Label } from "@velto/ui/components/fieldset";
import { segmentedControlItemVariants, segmentedControlRootClassName } from "@velto/ui/components/segmented-control";
import { Switch, SwitchField, SwitchGroup } from "@velto/ui/components/switch";
import type { KitColor } from "@velto/ui/lib/pictures/get-color-from-hex";
import { type ComponentProps, useState } from "react";
import type { GallerySection } from "../section";

const COLORS = Object.keys(CHECKBOX_COLORS) as KitColor[];

function LiveSwitch({ on = false, ...props }: ComponentProps<typeof Switch> & { on?: boolean }) {
  const [checked, setChecked] = useState(on);
  return <Switch checked={checked} onCheckedChange={setChecked} {...props} />;
}

function Choices() {
  return (
    <div className="flex flex-col gap-8">
      <div className="grid grid-cols-4 gap-x-8 gap-y-2">
        {COLORS.map((color) => (
          <div key={color} className="flex items-center gap-3">
            <Checkbox color={color} defaultChecked aria-label={color} />
            <Checkbox color={color} indeterminate aria-label={`${color}, partly`} />
            <LiveSwitch color={color} on aria-label={color} />
            <span className="text-muted-foreground">{color}</span>
          </div>
        ))}
      </div>
      <div className="flex items-center gap-4">
        <Checkbox aria-label="Off" />
        <Checkbox disabled aria-label="Disabled" />
        <Checkbox disabled defaultChecked aria-label="Disabled and on" />
        <Checkbox hexColor="#d6249f" defaultChecked aria-label="From a colour" />
        <LiveSwitch aria-label="Off" />
        <LiveSwitch disabled aria-label="Disabled" />
        <LiveSwitch disabled on aria-label="Disabled and on" />
        {(["sm", "default", "lg"] as const).map((size) => (
          <div key={size} className={segmentedControlRootClassName}>
            {["Rate", "Payment", "Cash"].map((title, index) => (
              <a
                key={title}
                href="#segment"
                aria-current={index === 1 ? "page" : undefined}
                className={segmentedControlItemVariants({ size, state: "current" })}
              >
                {title}
              </a>
            ))}
          </div>
        ))}
      </div>
      <div className="grid grid-cols-2 gap-8">
        <SwitchGroup>
          <SwitchField>
            <Label>Email</Label>
            <Description>Sends a letter for each new condition.</Description>
            <LiveSwitch on />
          </SwitchField>
          <SwitchField>
            <Label>Text Messages</Label>
            <Description>Sends a text when a borrower replies.</Description>
            <LiveSwitch />
          </SwitchField>
        </SwitchGroup>
        <SwitchGroup>
          <SwitchField>
            <Label>Calls</Label>
            <LiveSwitch on />
          </SwitchField>
          <SwitchField>
            <Label>Voicemail</Label>
            <LiveSwitch />
          </SwitchField>
        </SwitchGroup>
      </div>
      <div className="grid grid-cols-2 gap-4">
        <Callout color="yellow">
          <CalloutTitle>Review Credit</CalloutTitle>
          <CalloutText>This selection needs current credit covering every borrower.</CalloutText>
        </Callout>
        <Callout color="red" button={<Button variant="outline">Try Again</Button>}>
          <CalloutTitle>Credit Request Failed</CalloutTitle>
          <CalloutText>Check the borrower details and try again.</CalloutText>
        </Callout>
        <Callout color="green">
          <CalloutTitle>Findings Passed</CalloutTitle>
          <CalloutText>Every borrower is covered.</CalloutText>
        </Callout>
        <Callout isPending>
          <CalloutTitle>Running Findings</CalloutTitle>
          <CalloutText>You can leave this page.</CalloutText>
        </Callout>
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Choices and Callouts", group: "Controls", Component: Choices };
