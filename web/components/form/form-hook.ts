import { createFormHook, revalidateLogic } from "@tanstack/react-form";
import { fieldContext, formContext } from "./contexts";
import { ChipsField } from "./fields/chips-field";
import { HorizontalNumberField, NumberField } from "./fields/number-field";
import { PhoneField } from "./fields/phone-field";
import { SegmentedControlField } from "./fields/segmented-control-field";
import { SelectField } from "./fields/select-field";
import { SwitchField } from "./fields/switch-field";
import { TextField } from "./fields/text-field";
import { SubscribeButton } from "./subscribe-button";

const kit = createFormHook({
  fieldContext,
  formContext,
  fieldComponents: {
    ChipsField,
    HorizontalNumberField,
    NumberField,
    PhoneField,
    SegmentedControlField,
    SelectField,
    SwitchField,
    TextField,
  },
  formComponents: { SubscribeButton },
});

export const { withForm, withFieldGroup } = kit;

// The rules given as `onDynamic` run at the first submit, and from then on at every change.
const validationLogic = revalidateLogic();

/** Every form of the workspace is made here. */
export const useAppForm: typeof kit.useAppForm = (options) => kit.useAppForm({ validationLogic, ...options });
