/* eslint-disable */
/**
 * Generated `api` utility.
 *
 * THIS CODE IS AUTOMATICALLY GENERATED.
 *
 * To regenerate, run `npx convex dev`.
 * @module
 */

import type {
  ApiFromModules,
  FilterApi,
  FunctionReference,
} from "convex/server";
import type * as auth from "../auth.js";
import type * as callers from "../callers.js";
import type * as chats from "../chats.js";
import type * as demo from "../demo.js";
import type * as demo_facts from "../demo/facts.js";
import type * as demo_large from "../demo/large.js";
import type * as demo_loanTable from "../demo/loanTable.js";
import type * as demo_loans from "../demo/loans.js";
import type * as demo_logos from "../demo/logos.js";
import type * as demo_names from "../demo/names.js";
import type * as demo_people from "../demo/people.js";
import type * as demo_secondOrganization from "../demo/secondOrganization.js";
import type * as demo_setting from "../demo/setting.js";
import type * as demo_work from "../demo/work.js";
import type * as dialer from "../dialer.js";
import type * as explanationRequests from "../explanationRequests.js";
import type * as files from "../files.js";
import type * as http from "../http.js";
import type * as inbox from "../inbox.js";
import type * as leadProviders from "../leadProviders.js";
import type * as lib_activity from "../lib/activity.js";
import type * as lib_applications from "../lib/applications.js";
import type * as lib_calendarDate from "../lib/calendarDate.js";
import type * as lib_caller from "../lib/caller.js";
import type * as lib_createLoan from "../lib/createLoan.js";
import type * as lib_employments from "../lib/employments.js";
import type * as lib_errors from "../lib/errors.js";
import type * as lib_files from "../lib/files.js";
import type * as lib_functions from "../lib/functions.js";
import type * as lib_leadSources from "../lib/leadSources.js";
import type * as lib_loanFile_facts from "../lib/loanFile/facts.js";
import type * as lib_loanFile_income from "../lib/loanFile/income.js";
import type * as lib_loanFile_people from "../lib/loanFile/people.js";
import type * as lib_loanFile_property from "../lib/loanFile/property.js";
import type * as lib_loanFile_terms from "../lib/loanFile/terms.js";
import type * as lib_loanKey from "../lib/loanKey.js";
import type * as lib_loanLists from "../lib/loanLists.js";
import type * as lib_loanPeople from "../lib/loanPeople.js";
import type * as lib_loans from "../lib/loans.js";
import type * as lib_lpaCases from "../lib/lpaCases.js";
import type * as lib_mirrorRows from "../lib/mirrorRows.js";
import type * as lib_notify from "../lib/notify.js";
import type * as lib_paging from "../lib/paging.js";
import type * as lib_people from "../lib/people.js";
import type * as lib_properties from "../lib/properties.js";
import type * as lib_rows from "../lib/rows.js";
import type * as lib_saveLoan from "../lib/saveLoan.js";
import type * as lib_scenarios from "../lib/scenarios.js";
import type * as lib_seal from "../lib/seal.js";
import type * as lib_text from "../lib/text.js";
import type * as lib_views from "../lib/views.js";
import type * as loans from "../loans.js";
import type * as lpaDemoLoans from "../lpaDemoLoans.js";
import type * as marketingSettings from "../marketingSettings.js";
import type * as memberFavorites from "../memberFavorites.js";
import type * as memberPreferences from "../memberPreferences.js";
import type * as mirror from "../mirror.js";
import type * as mismo from "../mismo.js";
import type * as model_loanFees_housingCharges from "../model/loanFees/housingCharges.js";
import type * as model_loanFees_housingCosts from "../model/loanFees/housingCosts.js";
import type * as model_loanFees_inputsKey from "../model/loanFees/inputsKey.js";
import type * as model_loanFees_resolve from "../model/loanFees/resolve.js";
import type * as model_loanFees_summarize from "../model/loanFees/summarize.js";
import type * as model_loanFees_types from "../model/loanFees/types.js";
import type * as model_loanScenarios_facts from "../model/loanScenarios/facts.js";
import type * as model_loanScenarios_housing from "../model/loanScenarios/housing.js";
import type * as model_loanScenarios_payment from "../model/loanScenarios/payment.js";
import type * as model_loanScenarios_types from "../model/loanScenarios/types.js";
import type * as model_loanScenarios_values from "../model/loanScenarios/values.js";
import type * as model_loanViews_display from "../model/loanViews/display.js";
import type * as model_loanViews_filters from "../model/loanViews/filters.js";
import type * as model_loanViews_views from "../model/loanViews/views.js";
import type * as notificationEvents from "../notificationEvents.js";
import type * as organizationMemberships from "../organizationMemberships.js";
import type * as organizations from "../organizations.js";
import type * as partners_propertyTax from "../partners/propertyTax.js";
import type * as partners_sandbox from "../partners/sandbox.js";
import type * as productConfigs from "../productConfigs.js";
import type * as propertyTaxConvex from "../propertyTaxConvex.js";
import type * as rawLeadPayloads from "../rawLeadPayloads.js";
import type * as recentlyViewedLoans from "../recentlyViewedLoans.js";
import type * as sandbox from "../sandbox.js";
import type * as schema_agent from "../schema/agent.js";
import type * as schema_applications from "../schema/applications.js";
import type * as schema_conditionSteps from "../schema/conditionSteps.js";
import type * as schema_connections from "../schema/connections.js";
import type * as schema_engagement from "../schema/engagement.js";
import type * as schema_incomeDrafts from "../schema/incomeDrafts.js";
import type * as schema_leads from "../schema/leads.js";
import type * as schema_loanFees from "../schema/loanFees.js";
import type * as schema_loans from "../schema/loans.js";
import type * as schema_marginRules from "../schema/marginRules.js";
import type * as schema_messaging from "../schema/messaging.js";
import type * as schema_newLoanModels_validators_outboundSequences from "../schema/newLoanModels/validators/outboundSequences.js";
import type * as schema_organisation from "../schema/organisation.js";
import type * as schema_people from "../schema/people.js";
import type * as schema_pricing from "../schema/pricing.js";
import type * as schema_shared from "../schema/shared.js";
import type * as schema_underwriting from "../schema/underwriting.js";
import type * as schema_voice from "../schema/voice.js";
import type * as sequenceDialTasks from "../sequenceDialTasks.js";
import type * as signInService from "../signInService.js";
import type * as sms from "../sms.js";
import type * as teams from "../teams.js";
import type * as userProfiles from "../userProfiles.js";
import type * as views from "../views.js";

/**
 * A utility for referencing Convex functions in your app's API.
 *
 * Usage:
 * ```js
 * const myFunctionReference = api.myModule.myFunction;
 * ```
 */
declare const fullApi: ApiFromModules<{
  auth: typeof auth;
  callers: typeof callers;
  chats: typeof chats;
  demo: typeof demo;
  "demo/facts": typeof demo_facts;
  "demo/large": typeof demo_large;
  "demo/loanTable": typeof demo_loanTable;
  "demo/loans": typeof demo_loans;
  "demo/logos": typeof demo_logos;
  "demo/names": typeof demo_names;
  "demo/people": typeof demo_people;
  "demo/secondOrganization": typeof demo_secondOrganization;
  "demo/setting": typeof demo_setting;
  "demo/work": typeof demo_work;
  dialer: typeof dialer;
  explanationRequests: typeof explanationRequests;
  files: typeof files;
  http: typeof http;
  inbox: typeof inbox;
  leadProviders: typeof leadProviders;
  "lib/activity": typeof lib_activity;
  "lib/applications": typeof lib_applications;
  "lib/calendarDate": typeof lib_calendarDate;
  "lib/caller": typeof lib_caller;
  "lib/createLoan": typeof lib_createLoan;
  "lib/employments": typeof lib_employments;
  "lib/errors": typeof lib_errors;
  "lib/files": typeof lib_files;
  "lib/functions": typeof lib_functions;
  "lib/leadSources": typeof lib_leadSources;
  "lib/loanFile/facts": typeof lib_loanFile_facts;
  "lib/loanFile/income": typeof lib_loanFile_income;
  "lib/loanFile/people": typeof lib_loanFile_people;
  "lib/loanFile/property": typeof lib_loanFile_property;
  "lib/loanFile/terms": typeof lib_loanFile_terms;
  "lib/loanKey": typeof lib_loanKey;
  "lib/loanLists": typeof lib_loanLists;
  "lib/loanPeople": typeof lib_loanPeople;
  "lib/loans": typeof lib_loans;
  "lib/lpaCases": typeof lib_lpaCases;
  "lib/mirrorRows": typeof lib_mirrorRows;
  "lib/notify": typeof lib_notify;
  "lib/paging": typeof lib_paging;
  "lib/people": typeof lib_people;
  "lib/properties": typeof lib_properties;
  "lib/rows": typeof lib_rows;
  "lib/saveLoan": typeof lib_saveLoan;
  "lib/scenarios": typeof lib_scenarios;
  "lib/seal": typeof lib_seal;
  "lib/text": typeof lib_text;
  "lib/views": typeof lib_views;
  loans: typeof loans;
  lpaDemoLoans: typeof lpaDemoLoans;
  marketingSettings: typeof marketingSettings;
  memberFavorites: typeof memberFavorites;
  memberPreferences: typeof memberPreferences;
  mirror: typeof mirror;
  mismo: typeof mismo;
  "model/loanFees/housingCharges": typeof model_loanFees_housingCharges;
  "model/loanFees/housingCosts": typeof model_loanFees_housingCosts;
  "model/loanFees/inputsKey": typeof model_loanFees_inputsKey;
  "model/loanFees/resolve": typeof model_loanFees_resolve;
  "model/loanFees/summarize": typeof model_loanFees_summarize;
  "model/loanFees/types": typeof model_loanFees_types;
  "model/loanScenarios/facts": typeof model_loanScenarios_facts;
  "model/loanScenarios/housing": typeof model_loanScenarios_housing;
  "model/loanScenarios/payment": typeof model_loanScenarios_payment;
  "model/loanScenarios/types": typeof model_loanScenarios_types;
  "model/loanScenarios/values": typeof model_loanScenarios_values;
  "model/loanViews/display": typeof model_loanViews_display;
  "model/loanViews/filters": typeof model_loanViews_filters;
  "model/loanViews/views": typeof model_loanViews_views;
  notificationEvents: typeof notificationEvents;
  organizationMemberships: typeof organizationMemberships;
  organizations: typeof organizations;
  "partners/propertyTax": typeof partners_propertyTax;
  "partners/sandbox": typeof partners_sandbox;
  productConfigs: typeof productConfigs;
  propertyTaxConvex: typeof propertyTaxConvex;
  rawLeadPayloads: typeof rawLeadPayloads;
  recentlyViewedLoans: typeof recentlyViewedLoans;
  sandbox: typeof sandbox;
  "schema/agent": typeof schema_agent;
  "schema/applications": typeof schema_applications;
  "schema/conditionSteps": typeof schema_conditionSteps;
  "schema/connections": typeof schema_connections;
  "schema/engagement": typeof schema_engagement;
  "schema/incomeDrafts": typeof schema_incomeDrafts;
  "schema/leads": typeof schema_leads;
  "schema/loanFees": typeof schema_loanFees;
  "schema/loans": typeof schema_loans;
  "schema/marginRules": typeof schema_marginRules;
  "schema/messaging": typeof schema_messaging;
  "schema/newLoanModels/validators/outboundSequences": typeof schema_newLoanModels_validators_outboundSequences;
  "schema/organisation": typeof schema_organisation;
  "schema/people": typeof schema_people;
  "schema/pricing": typeof schema_pricing;
  "schema/shared": typeof schema_shared;
  "schema/underwriting": typeof schema_underwriting;
  "schema/voice": typeof schema_voice;
  sequenceDialTasks: typeof sequenceDialTasks;
  signInService: typeof signInService;
  sms: typeof sms;
  teams: typeof teams;
  userProfiles: typeof userProfiles;
  views: typeof views;
}>;
export declare const api: FilterApi<
  typeof fullApi,
  FunctionReference<any, "public">
>;
export declare const internal: FilterApi<
  typeof fullApi,
  FunctionReference<any, "internal">
>;
