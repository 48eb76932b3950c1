import { Callout } from "@velto/ui/components/callout";
import {
  NumberField,
  NumberFieldDecrement,
  NumberFieldGroup,
  NumberFieldIncrement,
  NumberFieldInput,
  NumberFieldScrubArea,
} from "@velto/ui/components/number-field";
import { NumberInput } from "@velto/ui/components/number-input";
import { DropZone } from "@velto/ui/components/file-drop";
import { Meter } from "@velto/ui/components/meter";
import { Progress } from "@velto/ui/components/progress";
import { Slider } from "@velto/ui/components/slider";
import { SliderValue } from "@velto/ui/components/slider-value";
import { Timestamp } from "@velto/ui/components/timestamp";
import { useState } from "react";
import { DatePicker } from "@/components/inputs/date-picker";
import { PhoneNumberInput } from "@/components/inputs/phone-number-input";
import type { GallerySection } from "../section";

const DOLLARS = { style: "currency", currency: "USD", maximumFractionDigits: 0 } as const;
const DAY = 86400000;

function Numbers() {
  const [amount, setAmount] = useState<number | null>(412000);
  const [phone, setPhone] = useState<string | undefined>("+12165550123");
  const [dates, setDates] = useState<string[]>([]);
  const [now] = useState(Date.now);
  return (
    <div className="grid max-w-4xl grid-cols-2 gap-x-12 gap-y-6">
      <div className="flex flex-col gap-5">
        {(["sm", "default", "lg"] as const).map((size) => (
          <NumberField
            key={size}
            size={size}
            value={amount}
            onValueChange={setAmount}
            step={5000}
            smallStep={1000}
            largeStep={10000}
            min={0}
            format={DOLLARS}
          >
            <NumberFieldScrubArea label={`Loan Amount, ${size}`} />
            <NumberFieldGroup>
              <NumberFieldDecrement />
              <NumberFieldInput />
              <NumberFieldIncrement />
            </NumberFieldGroup>
          </NumberField>
        ))}
        <output data-testid="amount">{String(amount)}</output>
        <NumberInput
          label="Down Payment"
          tooltip="What the borrower brings to the closing."
          description="Whole dollars."
          defaultValue={82400}
          step={1000}
          format={DOLLARS}
        />
        <NumberInput label="Share" isPercentage defaultValue={20} sideLabel="of the price" min={0} max={100} />
        <NumberInput
          variant="horizontal"
          label="Alimony"
          description="Paid each month."
          hideIncrementDecrement
          textAlign="right"
          format={DOLLARS}
        />
        <NumberInput label="Points" invalid defaultValue={12} step={0.25} />
      </div>
      <div className="flex flex-col gap-5">
        <div>
          <DatePicker value="2024-03-14" onValueChange={(date) => setDates((all) => [...all, date])} />
          <output data-testid="dates">{JSON.stringify(dates)}</output>
        </div>
        <div>
          <PhoneNumberInput value={phone} onChange={setPhone} aria-label="Mobile phone" />
          <output data-testid="phone">{String(phone)}</output>
        </div>
        <PhoneNumberInput value="216555" aria-label="Unreadable phone" />
        <Slider
          defaultValue={0.29}
          max={1}
          step={0.01}
          largeStep={0.05}
          format={{ style: "percent" }}
          aria-label="Intake"
        >
          <div className="flex justify-between">
            Intake Percentage <SliderValue />
          </div>
        </Slider>
        <Slider defaultValue={[0, 100]} aria-label="Range" />
        <Slider disabled aria-label="Disabled" />
        <Progress value={40} aria-label="Lead import progress" />
        <Progress value={100} aria-label="Finished import" />
        <Progress value={null} aria-label="Import of unknown length" />
        <Meter.Root value={12_000} max={18_000}>
          <Meter.Label>$12,000</Meter.Label>
          <Meter.Value>{() => "$18,000"}</Meter.Value>
          <Meter.Track />
        </Meter.Root>
        <DropZone accept={{ "text/csv": [".csv"] }} footnote="The first row holds the column names." />
        <Callout hideIcon>
          Changed <Timestamp date={now} />, <Timestamp date={now - 3 * 3600000} />, <Timestamp date={now - 2 * DAY} />,{" "}
          <Timestamp date={now - 9 * DAY} />, <Timestamp date={now - 500 * DAY} />, <Timestamp date="no date" />
        </Callout>
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Numbers, Dates, Files", group: "Controls", Component: Numbers };
