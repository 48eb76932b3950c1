import { Badge, type BadgeColor, BadgeButton } from "@velto/ui/components/badge";
import { ChoiceBox } from "@velto/ui/components/choice-box";
import { Heading, Subheading } from "@velto/ui/components/heading";
import { Text, TextLink } from "@velto/ui/components/text";
import { VeltoWordmark } from "@velto/ui/components/velto-wordmark";
import type { GallerySection } from "../section";

const COLORS =
  "amber,app-blue,blue,cyan,emerald,fuchsia,gold,gray,green,indigo,light blue,lime,orange,pink,purple,red,rose,sky,teal,violet,yellow,zinc".split(
    ",",
  ) as BadgeColor[];

function TextSection() {
  return (
    <div className="flex max-w-3xl flex-col gap-6">
      <VeltoWordmark />
      <div className="text-app-blue [&_svg]:h-16!">
        <VeltoWordmark />
      </div>
      <div>
        <Heading>Liabilities</Heading>
        <Subheading>Activity</Subheading>
        <Text>
          Pull credit to add a report to this loan. <TextLink href="#credit">Read about credit reports</TextLink>
        </Text>
      </div>
      {(["default", "outline"] as const).map((variant) => (
        <div key={variant} className="flex flex-wrap gap-2">
          {COLORS.map((color) => (
            <Badge key={color} color={color} variant={variant}>
              {color}
            </Badge>
          ))}
        </div>
      ))}
      <div className="flex gap-2">
        <BadgeButton color="green">Opens a Popover</BadgeButton>
        <BadgeButton color="app-blue" href="#loan">
          A Link
        </BadgeButton>
        <Badge color="yellow" size="sm">
          Paused
        </Badge>
      </div>
      <span id="gate">Gate</span>
      <ChoiceBox.Root aria-labelledby="gate" direction="horizontal" defaultValue="one">
        <ChoiceBox.Item value="one">
          <ChoiceBox.Label>One Document</ChoiceBox.Label>
          <ChoiceBox.Description>Any one option satisfies the condition.</ChoiceBox.Description>
        </ChoiceBox.Item>
        <ChoiceBox.Item value="all">
          <ChoiceBox.Label>All Documents</ChoiceBox.Label>
          <ChoiceBox.Description>Every option is needed.</ChoiceBox.Description>
        </ChoiceBox.Item>
        <ChoiceBox.Item value="none" disabled>
          <ChoiceBox.Label>No Documents</ChoiceBox.Label>
          <ChoiceBox.Description>Not available for this condition.</ChoiceBox.Description>
        </ChoiceBox.Item>
      </ChoiceBox.Root>
    </div>
  );
}

export const section: GallerySection = { title: "Text, Badges, Choice Box", group: "Display", Component: TextSection };
