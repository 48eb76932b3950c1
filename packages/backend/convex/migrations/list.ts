import { addHomes } from "./addHomes";
import { addTemplates } from "./addTemplates";
import { addTopics } from "./addTopics";
import { advanceSales } from "./advanceSales";
import { copyLatestMessages } from "./copyLatestMessages";
import { countSources } from "./countSources";
import { dropRents } from "./dropRents";
import { endSimulatedCredit } from "./endSimulatedCredit";
import { fillCounties } from "./fillCounties";
import { fillLeadKeys } from "./fillLeadKeys";
import { fillSearchTexts } from "./fillSearchTexts";
import { findStrangers } from "./findStrangers";
import { forgetAdminLogins } from "./forgetAdminLogins";
import { forgetBusinessInfo } from "./forgetBusinessInfo";
import { forgetContacts } from "./forgetContacts";
import { forgetEmptyFees } from "./forgetEmptyFees";
import {
  forgetDisconnected,
  forgetFirstReasoning,
  forgetLeadNames,
  forgetLoanSystems,
  forgetPriorities,
  forgetRunLabels,
  forgetSecondSites,
  showAllChats,
} from "./forgetUnused";
import { forgetUnits } from "./forgetUnits";
import { joinTeams } from "./joinTeams";
import { keepAgreedQuotes } from "./keepAgreedQuotes";
import { keepRefusals } from "./keepRefusals";
import { keepTurns } from "./keepTurns";
import { leaveTexts } from "./leaveTexts";
import { markLongEvents } from "./markLongEvents";
import { mergePropertyValues } from "./mergePropertyValues";
import type { Migration } from "./migration";
import { moveLoanNumbers } from "./moveLoanNumbers";
import {
  contactsWithoutWords,
  participantsOfLoans,
  primaryContacts,
  splitContacts,
  strayWays,
  tasksOfLoans,
  threadsOfLoans,
} from "./ownContacts";
import { moveHomeCosts, nameHouses } from "./nameHouses";
import { nameDialHolders } from "./nameDialHolders";
import { restorePropertyValues } from "./restorePropertyValues";
import { noticeAge } from "./noticeAge";
import { resumeSetUps } from "./resumeSetUps";
import { unnameStrangers } from "./unnameStrangers";

/**
 * Every change that stored rows have needed, the oldest first. A name says in each data folder that the change was made
 * there: it stays as it is, and new ones go to the end.
 */
export const migrations: Record<string, Migration> = {
  fillLeadKeys,
  mergePropertyValues,
  joinTeams,
  restorePropertyValues,
  forgetEmptyFees,
  unnameStrangers,
  resumeSetUps,
  addTemplates,
  copyLatestMessages,
  endSimulatedCredit,
  findStrangers,
  keepTurns,
  addHomes,
  addTopics,
  nameDialHolders,
  markLongEvents,
  splitContacts,
  strayWays,
  primaryContacts,
  participantsOfLoans,
  threadsOfLoans,
  tasksOfLoans,
  fillCounties,
  advanceSales,
  keepRefusals,
  forgetUnits,
  dropRents,
  contactsWithoutWords,
  forgetBusinessInfo,
  nameHouses,
  forgetAdminLogins,
  forgetContacts,
  countSources,
  forgetPriorities,
  showAllChats,
  forgetFirstReasoning,
  forgetLoanSystems,
  forgetSecondSites,
  moveHomeCosts,
  forgetDisconnected,
  forgetRunLabels,
  fillSearchTexts,
  forgetLeadNames,
  keepAgreedQuotes,
  noticeAge,
  moveLoanNumbers,
  leaveTexts,
  // Once more: where it was made already, the leads' states are missing.
  locateDials: nameDialHolders,
};
