/*
 * Lays out form controls and cards in two columns as a static sample. Nothing here keeps state or
 * handles events: values are given as defaultValue, so typing works but is never read back. The
 * left column goes through field states, input sizes and grouped inputs; the right one shows a
 * card, a frame around several cards, and a fieldset. The fieldset module is imported as a
 * namespace because it exports its own Field, which would clash with the Field used everywhere
 * else.
 */
import { Button } from "@velto/ui/components/button";
import { Card } from "@velto/ui/components/card";
import {
  Field,
  FieldDescription,
  FieldError,
  FieldLabel,
  HorizontalField,
  HorizontalFieldText,
} from "@velto/ui/components/field";
import * as Form from "@velto/ui/components/fieldset";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { Input } from "@velto/ui/components/input";
import {
  InputGroup,
  InputGroupAddon,
  InputGroupInput,
  InputGroupText,
  InputGroupTextarea,
} from "@velto/ui/components/input-group";
import { Textarea } from "@velto/ui/components/textarea";
import type { GallerySection } from "../section";

/**
 * Field states are set by hand on the wrapper, not on the control: the loan number input has no
 * disabled prop of its own, and the payment error comes from the invalid and match props, not from
 * checking "95.00". That field keeps its dollar sign in an addon, so the value is the bare number,
 * while the monthly taxes hold "$412.00" as one text. Inside the fieldset, labels and descriptions
 * come from the same namespace and each input sits in an element with the control slot. The "2
 * borrowers" footer is fixed text and must follow the number of cards in the frame.
 */
function Fields() {
  return (
    <div className="grid max-w-4xl grid-cols-2 gap-10">
      <div className="flex flex-col gap-5">
        <Field>
          <FieldLabel>Holder</FieldLabel>
          <Input defaultValue="Sapphire Visa" required />
          <FieldDescription>As it stands on the credit report.</FieldDescription>
        </Field>
        <Field invalid>
          <FieldLabel>Payment</FieldLabel>
          <InputGroup>
            <InputGroupAddon>
              <InputGroupText>$</InputGroupText>
            </InputGroupAddon>
            <InputGroupInput defaultValue="95.00" className="font-mono" />
          </InputGroup>
          <FieldError match>Couldn't save the payment. Try again.</FieldError>
        </Field>
        <Field disabled>
          <FieldLabel>Loan Number</FieldLabel>
          <Input defaultValue="NL-214" />
        </Field>
        <div className="flex items-center gap-2">
          <Input size="sm" placeholder="Small" />
          <Input placeholder="Default" />
          <Input size="lg" placeholder="Large" />
        </div>
        <Input variant="secondary" placeholder="Search inbox…" type="search" />
        <InputGroup>
          <InputGroupInput placeholder="Find…" type="search" aria-label="Find" />
          <InputGroupAddon>
            <MagnifyingGlass />
          </InputGroupAddon>
          <InputGroupAddon align="inline-end">
            <Button size="icon-xs" variant="ghost" aria-label="Search">
              <MagnifyingGlass />
            </Button>
          </InputGroupAddon>
        </InputGroup>
        <InputGroup>
          <InputGroupTextarea placeholder="Write a note…" aria-label="Note" />
          <InputGroupAddon align="block-end">
            <Button size="xs" className="ms-auto">
              Send
            </Button>
          </InputGroupAddon>
        </InputGroup>
        <Textarea placeholder="Reply…" aria-label="Reply" />
      </div>
      <div className="flex flex-col gap-5">
        <Card.Root>
          <Card.Header>
            <Card.Title>Escrow</Card.Title>
            <Card.Description>Taxes and insurance of the property.</Card.Description>
            <Card.Action>
              <Button size="sm" variant="outline">
                Edit
              </Button>
            </Card.Action>
          </Card.Header>
          <Card.Body>
            <HorizontalField>
              <HorizontalFieldText>
                <FieldLabel>Monthly Taxes</FieldLabel>
                <FieldDescription>Paid with each instalment.</FieldDescription>
              </HorizontalFieldText>
              <Input defaultValue="$412.00" />
            </HorizontalField>
          </Card.Body>
          <Card.Footer>
            <Button size="sm">Save</Button>
          </Card.Footer>
        </Card.Root>
        <Card.Frame>
          <Card.FrameHeader>
            <Card.FrameTitle>Borrowers</Card.FrameTitle>
            <Card.FrameDescription>Everyone on the note.</Card.FrameDescription>
          </Card.FrameHeader>
          <Card.Root>
            <Card.Body>Dana Whitfield</Card.Body>
          </Card.Root>
          <Card.Root>
            <Card.Body>Cole Whitfield</Card.Body>
          </Card.Root>
          <Card.FrameFooter className="text-muted-foreground">2 borrowers</Card.FrameFooter>
        </Card.Frame>
        <Form.Fieldset>
          <Form.Legend>Contact</Form.Legend>
          <Form.FieldGroup>
            <Form.Field>
              <Form.Label>Email</Form.Label>
              <Form.Description>Letters are sent here.</Form.Description>
              <div data-slot="control">
                <Input type="email" defaultValue="dana@example.com" />
              </div>
            </Form.Field>
            <Form.Field variant="horizontal">
              <Form.Label>Language</Form.Label>
              <div data-slot="control">
                <Input defaultValue="English" />
              </div>
            </Form.Field>
          </Form.FieldGroup>
        </Form.Fieldset>
      </div>
    </div>
  );
}

/**
 * Passes the component itself, not an element, so the inputs take their default values each time
 * the section is mounted.
 */
export const section: GallerySection = { title: "Fields and Cards", group: "Controls", Component: Fields };
