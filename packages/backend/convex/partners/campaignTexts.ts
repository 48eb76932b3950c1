import { type BusinessDetails, consentToTexts } from "@velto/definitions/business-details";
import { formatPhone } from "@velto/utils/phone";

/**
 * What carriers read before they allow a business to text. They refuse samples that don't name the business, say how to
 * opt out, or show what the flags announce (a link, a telephone number), and a description of consent that leaves one
 * of its parts out.
 */
export function campaignTexts(what: "campaign" | "automationCampaign", business: BusinessDetails) {
  const { businessName: name, website, privacyPolicy, terms } = business;
  const phone = formatPhone(business.phone);
  const purposes = {
    campaign: {
      UsAppToPersonUsecase: "CUSTOMER_CARE",
      Description: `${name} arranges mortgages. Its loan officers text people who have asked it for a loan: they answer questions, and ask for what an application still needs.`,
      MessageSamples: [
        `Hi [first name], this is [loan officer] at ${name}. Your appraisal is booked for [day] at [time]. Reply STOP to opt out.`,
        `${name}: we still need your latest pay stub to finish your application. Questions? Call ${phone} or see ${website}. Reply STOP to opt out.`,
      ],
    },
    automationCampaign: {
      UsAppToPersonUsecase: "MIXED",
      Description: `${name} arranges mortgages. People who have asked it for a quote get answers, reminders of appointments, and follow-ups about their request.`,
      MessageSamples: [
        `Hi [first name], thanks for asking ${name} about a home loan. When is a good time to talk? Or call ${phone}. Reply STOP to opt out.`,
        `${name}: a reminder of your call with [loan officer] on [day] at [time]. To change it, see ${website}. Reply STOP to opt out.`,
      ],
    },
  };
  return {
    ...purposes[what],
    MessageFlow: [
      `People who ask for a loan at ${website} enter their number and may tick a box, not ticked beforehand and for texts alone:`,
      `"${consentToTexts(name)}"`,
      "Nobody needs to agree to get a loan, and numbers and consent are never shared.",
      `Terms: ${terms} Privacy policy: ${privacyPolicy}`,
    ].join(" "),
    PrivacyPolicyUrl: privacyPolicy,
    TermsAndConditionsUrl: terms,
    HasEmbeddedLinks: "true",
    HasEmbeddedPhone: "true",
    AgeGated: "false",
    DirectLending: "true",
  };
}
