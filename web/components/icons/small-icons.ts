import type { Icon } from "@velto/ui/components/icons/create-icon";
import { Activity16 } from "@velto/ui/components/icons/16px/activity";
import { AddKeyframe16 } from "@velto/ui/components/icons/16px/add-keyframe";
import { Analytics16 } from "@velto/ui/components/icons/16px/analytics";
import { ApiAggregate16 } from "@velto/ui/components/icons/16px/api-aggregate";
import { ArrowBoxLeft16 } from "@velto/ui/components/icons/16px/arrow-box-left";
import { ArrowBoxRight } from "@velto/ui/components/icons/16px/arrow-box-right";
import { ArrowCornerDownLeft16 } from "@velto/ui/components/icons/16px/arrow-corner-down-left";
import { ArrowCornerUpLeft } from "@velto/ui/components/icons/16px/arrow-corner-up-left";
import { ArrowDown16 } from "@velto/ui/components/icons/16px/arrow-down";
import { ArrowDownCircle16 } from "@velto/ui/components/icons/16px/arrow-down-circle";
import { ArrowDownLeft16 } from "@velto/ui/components/icons/16px/arrow-down-left";
import { ArrowDownLeftCircle16 } from "@velto/ui/components/icons/16px/arrow-down-left-circle";
import { ArrowForward16 } from "@velto/ui/components/icons/16px/arrow-forward";
import { ArrowInbox16 } from "@velto/ui/components/icons/16px/arrow-inbox";
import { ArrowLeft16 } from "@velto/ui/components/icons/16px/arrow-left";
import { ArrowReply16 } from "@velto/ui/components/icons/16px/arrow-reply";
import { ArrowRight16 } from "@velto/ui/components/icons/16px/arrow-right";
import { ArrowRotateLeftRight16 } from "@velto/ui/components/icons/16px/arrow-rotate-left-right";
import { ArrowRounded16 } from "@velto/ui/components/icons/16px/arrow-rounded";
import { ArrowUp16 } from "@velto/ui/components/icons/16px/arrow-up";
import { ArrowUpRight16 } from "@velto/ui/components/icons/16px/arrow-up-right";
import { ArrowUpRightCircle16 } from "@velto/ui/components/icons/16px/arrow-up-right-circle";
import { ArrowsExpandHorizontal16 } from "@velto/ui/components/icons/16px/arrows-expand-horizontal";
import { ArrowsRepeatCircle16 } from "@velto/ui/components/icons/16px/arrows-repeat-circle";
import { ArrowsUpDown16 } from "@velto/ui/components/icons/16px/arrows-up-down";
import { Back16 } from "@velto/ui/components/icons/16px/back";
import { BarsThree } from "@velto/ui/components/icons/16px/bars-three";
import { BellOff16 } from "@velto/ui/components/icons/16px/bell-off";
import { Bold16 } from "@velto/ui/components/icons/16px/bold";
import { Book16 } from "@velto/ui/components/icons/16px/book";
import { Brain1 } from "@velto/ui/components/icons/16px/brain-one";
import { Branch16 } from "@velto/ui/components/icons/16px/branch";
import { BubbleTextSix16 } from "@velto/ui/components/icons/16px/bubble-text-six";
import { BubbleWideSparkle16 } from "@velto/ui/components/icons/16px/bubble-wide-sparkle";
import { Buildings16 } from "@velto/ui/components/icons/16px/buildings";
import { BulletList16 } from "@velto/ui/components/icons/16px/bullet-list";
import { Calculator16 } from "@velto/ui/components/icons/16px/calculator";
import { CalendarClock16 } from "@velto/ui/components/icons/16px/calendar-clock";
import { CalendarOne16 } from "@velto/ui/components/icons/16px/calendar-one";
import { CalendarToday16 } from "@velto/ui/components/icons/16px/calendar-today";
import { CallCancel } from "@velto/ui/components/icons/16px/call-cancel";
import { CallIncoming16 } from "@velto/ui/components/icons/16px/call-incoming";
import { CallOutgoing16 } from "@velto/ui/components/icons/16px/call-outgoing";
import { CellPhone16 } from "@velto/ui/components/icons/16px/cell-phone";
import { ChainLink16 } from "@velto/ui/components/icons/16px/chain-link";
import { Changes16 } from "@velto/ui/components/icons/16px/changes";
import { ChartOne16 } from "@velto/ui/components/icons/16px/chart-one";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { ChevronDownMedium } from "@velto/ui/components/icons/16px/chevron-down-medium";
import { ChevronDownSmall } from "@velto/ui/components/icons/16px/chevron-down-small";
import { ChevronLeft } from "@velto/ui/components/icons/16px/chevron-left";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { ChevronRightSmall16 } from "@velto/ui/components/icons/16px/chevron-right-small";
import { ChevronTriangle16 } from "@velto/ui/components/icons/16px/chevron-triangle";
import { ChevronUpDown } from "@velto/ui/components/icons/16px/chevron-up-down";
import { Circle } from "@velto/ui/components/icons/16px/circle";
import { CircleBanSign16 } from "@velto/ui/components/icons/16px/circle-ban-sign";
import { CircleCheck } from "@velto/ui/components/icons/16px/circle-check";
import { CircleDashed16 } from "@velto/ui/components/icons/16px/circle-dashed";
import { CircleDotted16 } from "@velto/ui/components/icons/16px/circle-dotted";
import { CircleHalfFill16 } from "@velto/ui/components/icons/16px/circle-half-fill";
import { CircleInfo16 } from "@velto/ui/components/icons/16px/circle-info";
import { CirclePlaceholderOff16 } from "@velto/ui/components/icons/16px/circle-placeholder-off";
import { CirclePlaceholderOn16 } from "@velto/ui/components/icons/16px/circle-placeholder-on";
import { CircleRecord16 } from "@velto/ui/components/icons/16px/circle-record";
import { Clipboard16 } from "@velto/ui/components/icons/16px/clipboard";
import { ClockSnooze16 } from "@velto/ui/components/icons/16px/clock-snooze";
import { Coins16 } from "@velto/ui/components/icons/16px/coins";
import { ColorPalette16 } from "@velto/ui/components/icons/16px/color-palette";
import { Credit16 } from "@velto/ui/components/icons/16px/credit";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { CuteRobot16 } from "@velto/ui/components/icons/16px/cute-robot";
import { DashboardFast16 } from "@velto/ui/components/icons/16px/dashboard-fast";
import { DashboardMedium16 } from "@velto/ui/components/icons/16px/dashboard-medium";
import { DashboardSlow16 } from "@velto/ui/components/icons/16px/dashboard-slow";
import { DialPad16 } from "@velto/ui/components/icons/16px/dial-pad";
import { Dollar16 } from "@velto/ui/components/icons/16px/dollar";
import { DotGridThreeByThree16 } from "@velto/ui/components/icons/16px/dot-grid-three-by-three";
import { CentralDotsHorizontal16 } from "@velto/ui/components/icons/16px/dots-horizontal";
import { EditSmall16 } from "@velto/ui/components/icons/16px/edit-small";
import { EditSmallOne16 } from "@velto/ui/components/icons/16px/edit-small-one";
import { ElectroCardiogram16 } from "@velto/ui/components/icons/16px/electro-cardiogram";
import { EmailOne16 } from "@velto/ui/components/icons/16px/email-one";
import { EyeCross16 } from "@velto/ui/components/icons/16px/eye-cross";
import { EyeOpen16 } from "@velto/ui/components/icons/16px/eye-open";
import { FastShipping16 } from "@velto/ui/components/icons/16px/fast-shipping";
import { FilterTwo16 } from "@velto/ui/components/icons/16px/filter-two";
import { FloppyDisk16 } from "@velto/ui/components/icons/16px/floppy-disk";
import { Flow16 } from "@velto/ui/components/icons/16px/flow";
import { FocusSquare16 } from "@velto/ui/components/icons/16px/focus-square";
import { FolderOpen16 } from "@velto/ui/components/icons/16px/folder-open";
import { FullScreen16 } from "@velto/ui/components/icons/16px/full-screen";
import { Gauge16 } from "@velto/ui/components/icons/16px/gauge";
import { Government16 } from "@velto/ui/components/icons/16px/government";
import { GraduateCap16 } from "@velto/ui/components/icons/16px/graduate-cap";
import { Headphones } from "@velto/ui/components/icons/16px/headphones";
import { History16 } from "@velto/ui/components/icons/16px/history";
import { HomeDoor16 } from "@velto/ui/components/icons/16px/home-door";
import { HourGlass16 } from "@velto/ui/components/icons/16px/hourglass";
import { ImagesOne16 } from "@velto/ui/components/icons/16px/images-one";
import { InboxChecked16 } from "@velto/ui/components/icons/16px/inbox-checked";
import { InboxTray16 } from "@velto/ui/components/icons/16px/inbox-tray";
import { Integration16 } from "@velto/ui/components/icons/16px/integration";
import { Italic16 } from "@velto/ui/components/icons/16px/italic";
import { KeyTwo16 } from "@velto/ui/components/icons/16px/key-two";
import { Layers16 } from "@velto/ui/components/icons/16px/layers";
import { LightBulbSimple16 } from "@velto/ui/components/icons/16px/light-bulb-simple";
import { Lightning16 } from "@velto/ui/components/icons/16px/lightning";
import { Locked16 } from "@velto/ui/components/icons/16px/locked";
import { Macbook16 } from "@velto/ui/components/icons/16px/macbook";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { MapPin16 } from "@velto/ui/components/icons/16px/map-pin";
import { MathBasic16 } from "@velto/ui/components/icons/16px/math-basic";
import { Megaphone16 } from "@velto/ui/components/icons/16px/megaphone";
import { MicOff16 } from "@velto/ui/components/icons/16px/mic-off";
import { MicOn16 } from "@velto/ui/components/icons/16px/mic-on";
import { Minus16 } from "@velto/ui/components/icons/16px/minus";
import { MinusLarge } from "@velto/ui/components/icons/16px/minus-large";
import { MoneyBag16 } from "@velto/ui/components/icons/16px/money-bag";
import { Moon16 } from "@velto/ui/components/icons/16px/moon";
import { Newspaper16 } from "@velto/ui/components/icons/16px/newspaper";
import { PageCheck16 } from "@velto/ui/components/icons/16px/page-check";
import { PageEditText16 } from "@velto/ui/components/icons/16px/page-edit-text";
import { PageTextAdd16 } from "@velto/ui/components/icons/16px/page-text-add";
import { PaperPlaneTopRight16 } from "@velto/ui/components/icons/16px/paper-plane-top-right";
import { Paperclip16 } from "@velto/ui/components/icons/16px/paperclip";
import { Pause16 } from "@velto/ui/components/icons/16px/pause";
import { Pdf16 } from "@velto/ui/components/icons/16px/pdf";
import { Pencil } from "@velto/ui/components/icons/16px/pencil";
import { PeopleGroupOne16 } from "@velto/ui/components/icons/16px/people-group-one";
import { PersonTwo16 } from "@velto/ui/components/icons/16px/person-two";
import { PiggyBank16 } from "@velto/ui/components/icons/16px/piggy-bank";
import { Play16 } from "@velto/ui/components/icons/16px/play";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { Postcard } from "@velto/ui/components/icons/16px/post-card";
import { Rewind16 } from "@velto/ui/components/icons/16px/rewind";
import { Rocket16 } from "@velto/ui/components/icons/16px/rocket";
import { Scissors16 } from "@velto/ui/components/icons/16px/scissors";
import { SettingsGearTwo } from "@velto/ui/components/icons/16px/settings-gear-two";
import { SettingsSliderHorizontal16 } from "@velto/ui/components/icons/16px/settings-slider-hor";
import { SettingSliderThree16 } from "@velto/ui/components/icons/16px/settings-slider-three";
import { ShieldBreak16 } from "@velto/ui/components/icons/16px/shield-break";
import { ShieldCheck16 } from "@velto/ui/components/icons/16px/shield-check";
import { SidebarRightWide16 } from "@velto/ui/components/icons/16px/sidebar-right-wide";
import { Signal16 } from "@velto/ui/components/icons/16px/signal";
import { SignalTower16 } from "@velto/ui/components/icons/16px/signal-tower";
import { Skip16 } from "@velto/ui/components/icons/16px/skip";
import { Sleep16 } from "@velto/ui/components/icons/16px/sleep";
import { SparklesTwo16 } from "@velto/ui/components/icons/16px/sparkles-two";
import { SquareArrowTopRight16 } from "@velto/ui/components/icons/16px/square-arrow-top-right";
import { SquareBehindSquare16 } from "@velto/ui/components/icons/16px/square-behind-square";
import { SquareCheck16 } from "@velto/ui/components/icons/16px/square-check";
import { Stop16 } from "@velto/ui/components/icons/16px/stop";
import { Strikethrough16 } from "@velto/ui/components/icons/16px/strikethrough";
import { Suitcase16 } from "@velto/ui/components/icons/16px/suitcase";
import { Sun16 } from "@velto/ui/components/icons/16px/sun";
import { Table16 } from "@velto/ui/components/icons/16px/table";
import { Tactics16 } from "@velto/ui/components/icons/16px/tactics";
import { TargetTwo } from "@velto/ui/components/icons/16px/target-two";
import { Telephone16 } from "@velto/ui/components/icons/16px/telephone16";
import { TestTube16 } from "@velto/ui/components/icons/16px/test-tube";
import { ThumbsDown16 } from "@velto/ui/components/icons/16px/thumbs-down";
import { ThumbsUp16 } from "@velto/ui/components/icons/16px/thumbs-up";
import { Toggle } from "@velto/ui/components/icons/16px/toggle";
import { IconToggleNice } from "@velto/ui/components/icons/16px/toggle-one";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import { Trend16 } from "@velto/ui/components/icons/16px/trend";
import { TrendingUp16 } from "@velto/ui/components/icons/16px/trending-up";
import { TriangleExclamation } from "@velto/ui/components/icons/16px/triangle-exclamation";
import { Umbrella16 } from "@velto/ui/components/icons/16px/umbrella";
import { Underline16 } from "@velto/ui/components/icons/16px/underline";
import { Unlocked16 } from "@velto/ui/components/icons/16px/unlocked";
import { VoiceHigh16 } from "@velto/ui/components/icons/16px/voice-high";
import { VoiceLow16 } from "@velto/ui/components/icons/16px/voice-low";
import { VoiceMid16 } from "@velto/ui/components/icons/16px/voice-mid";
import { VoiceThree16 } from "@velto/ui/components/icons/16px/voice-three";
import { World16 } from "@velto/ui/components/icons/16px/world";

/**
 * The glyphs by the names that teams store. Names come from the backend and may be anything, so the table inherits
 * nothing: a look-up of an unknown name, "constructor" too, finds nothing.
 */
export const SMALL_ICONS: Readonly<Partial<Record<string, Icon>>> = Object.assign(Object.create(null) as object, {
  ACTIVITY: Activity16,
  ADD_KEYFRAME: AddKeyframe16,
  ANALYTICS: Analytics16,
  API_AGGREGATE: ApiAggregate16,
  ARROWS_EXPAND_HORIZONTAL: ArrowsExpandHorizontal16,
  ARROWS_REPEAT_CIRCLE: ArrowsRepeatCircle16,
  ARROWS_UP_DOWN: ArrowsUpDown16,
  ARROW_BOX_LEFT: ArrowBoxLeft16,
  ARROW_BOX_RIGHT: ArrowBoxRight,
  ARROW_CORNER_DOWN_LEFT: ArrowCornerDownLeft16,
  ARROW_CORNER_UP_LEFT: ArrowCornerUpLeft,
  ARROW_DOWN: ArrowDown16,
  ARROW_DOWN_CIRCLE: ArrowDownCircle16,
  ARROW_DOWN_LEFT: ArrowDownLeft16,
  ARROW_DOWN_LEFT_CIRCLE: ArrowDownLeftCircle16,
  ARROW_FORWARD: ArrowForward16,
  ARROW_INBOX: ArrowInbox16,
  ARROW_LEFT: ArrowLeft16,
  ARROW_REPLY: ArrowReply16,
  ARROW_RIGHT: ArrowRight16,
  ARROW_ROTATE_LEFT_RIGHT: ArrowRotateLeftRight16,
  ARROW_ROUNDED: ArrowRounded16,
  ARROW_UP: ArrowUp16,
  ARROW_UP_RIGHT: ArrowUpRight16,
  ARROW_UP_RIGHT_CIRCLE: ArrowUpRightCircle16,
  BACK: Back16,
  BARS_THREE: BarsThree,
  BELL_OFF: BellOff16,
  BOLD: Bold16,
  BOOK: Book16,
  BRAIN_ONE: Brain1,
  BRANCH: Branch16,
  BUBBLE_TEXT_SIX: BubbleTextSix16,
  BUBBLE_WIDE_SPARKLE: BubbleWideSparkle16,
  BUILDINGS: Buildings16,
  BULLET_LIST: BulletList16,
  CALCULATOR: Calculator16,
  CALENDAR_CLOCK: CalendarClock16,
  CALENDAR_ONE: CalendarOne16,
  CALENDAR_TODAY: CalendarToday16,
  CALL_CANCEL: CallCancel,
  CALL_INCOMING: CallIncoming16,
  CALL_OUTGOING: CallOutgoing16,
  CELL_PHONE: CellPhone16,
  CHAIN_LINK: ChainLink16,
  CHANGES: Changes16,
  CHART_ONE: ChartOne16,
  CHECKMARK: Checkmark,
  CHEVRON_DOWN_MEDIUM: ChevronDownMedium,
  CHEVRON_DOWN_SMALL: ChevronDownSmall,
  CHEVRON_LEFT: ChevronLeft,
  CHEVRON_RIGHT: ChevronRight,
  CHEVRON_RIGHT_SMALL: ChevronRightSmall16,
  CHEVRON_TRIANGLE: ChevronTriangle16,
  CHEVRON_UP_DOWN: ChevronUpDown,
  CIRCLE: Circle,
  CIRCLE_BAN_SIGN: CircleBanSign16,
  CIRCLE_CHECK: CircleCheck,
  CIRCLE_DASHED: CircleDashed16,
  CIRCLE_DOTTED: CircleDotted16,
  CIRCLE_HALF_FILL: CircleHalfFill16,
  CIRCLE_INFO: CircleInfo16,
  CIRCLE_PLACEHOLDER_OFF: CirclePlaceholderOff16,
  CIRCLE_PLACEHOLDER_ON: CirclePlaceholderOn16,
  CIRCLE_RECORD: CircleRecord16,
  CLIPBOARD: Clipboard16,
  CLOCK_SNOOZE: ClockSnooze16,
  COINS: Coins16,
  COLOR_PALETTE: ColorPalette16,
  CREDIT_PULLED: Credit16,
  CROSS: Cross,
  CUTE_ROBOT: CuteRobot16,
  DASHBOARD_FAST: DashboardFast16,
  DASHBOARD_MEDIUM: DashboardMedium16,
  DASHBOARD_SLOW: DashboardSlow16,
  DIAL_PAD: DialPad16,
  DOLLAR: Dollar16,
  DOTS_HORIZONTAL: CentralDotsHorizontal16,
  DOT_GRID_THREE_BY_THREE: DotGridThreeByThree16,
  EDIT_SMALL: EditSmall16,
  EDIT_SMALL_ONE: EditSmallOne16,
  ELECTRO_CARDIOGRAM: ElectroCardiogram16,
  EMAIL_ONE: EmailOne16,
  EYE_CROSS: EyeCross16,
  EYE_OPEN: EyeOpen16,
  FAST_SHIPPING: FastShipping16,
  FILTER_TWO: FilterTwo16,
  FLOPPY_DISK: FloppyDisk16,
  FLOW: Flow16,
  FOCUS_SQUARE: FocusSquare16,
  FOLDER_OPEN: FolderOpen16,
  FULLSCREEN: FullScreen16,
  GAUGE: Gauge16,
  GOVERNMENT: Government16,
  GRADUATE_CAP: GraduateCap16,
  HEADPHONES: Headphones,
  HISTORY: History16,
  HOME_DOOR: HomeDoor16,
  HOURGLASS: HourGlass16,
  IMAGES_ONE: ImagesOne16,
  INBOX_CHECKED: InboxChecked16,
  INBOX_TRAY: InboxTray16,
  INTEGRATION: Integration16,
  ITALIC: Italic16,
  KEY_TWO: KeyTwo16,
  LAYERS_TWO: Layers16,
  LIGHTBULB_SIMPLE: LightBulbSimple16,
  LIGHTNING: Lightning16,
  LOCKED: Locked16,
  MACBOOK: Macbook16,
  MAGNIFYING_GLASS: MagnifyingGlass,
  MAP_PIN: MapPin16,
  MATH_BASIC: MathBasic16,
  MEGAPHONE: Megaphone16,
  MIC_OFF: MicOff16,
  MIC_ON: MicOn16,
  MINUS: Minus16,
  MINUS_LARGE: MinusLarge,
  MONEY_BAG: MoneyBag16,
  MOON: Moon16,
  NEWSPAPER: Newspaper16,
  PAGE_CHECK: PageCheck16,
  PAGE_EDIT_TEXT: PageEditText16,
  PAGE_TEXT_ADD: PageTextAdd16,
  PAPERCLIP: Paperclip16,
  PAPER_PLANE_TOP_RIGHT: PaperPlaneTopRight16,
  PAUSE: Pause16,
  PDF: Pdf16,
  PENCIL: Pencil,
  PEOPLE_GROUP_ONE: PeopleGroupOne16,
  PERSON_TWO: PersonTwo16,
  PIGGY_BANK: PiggyBank16,
  PLAY: Play16,
  PLUS: Plus,
  POSTCARD: Postcard,
  REWIND: Rewind16,
  ROCKET: Rocket16,
  SCISSORS: Scissors16,
  SETTINGS_GEAR_TWO: SettingsGearTwo,
  SETTINGS_SLIDER_HOR: SettingsSliderHorizontal16,
  SETTINGS_SLIDER_THREE: SettingSliderThree16,
  SHIELD_BREAK: ShieldBreak16,
  SHIELD_CHECK: ShieldCheck16,
  SIDEBAR_RIGHT_WIDE: SidebarRightWide16,
  SIGNAL: Signal16,
  SIGNAL_TOWER: SignalTower16,
  SKIP: Skip16,
  SLEEP: Sleep16,
  SPARKLES_TWO: SparklesTwo16,
  SQUARE_ARROW_TOP_RIGHT: SquareArrowTopRight16,
  SQUARE_BEHIND_SQUARE: SquareBehindSquare16,
  SQUARE_CHECK: SquareCheck16,
  STOP: Stop16,
  STRIKETHROUGH: Strikethrough16,
  SUITCASE: Suitcase16,
  SUN: Sun16,
  TABLE: Table16,
  TACTICS: Tactics16,
  TARGET_TWO: TargetTwo,
  TELEPHONE: Telephone16,
  TEST_TUBE: TestTube16,
  THUMBS_DOWN: ThumbsDown16,
  THUMBS_UP: ThumbsUp16,
  TOGGLE: Toggle,
  TOGGLE_ONE: IconToggleNice,
  TRASH: Trash,
  TREND: Trend16,
  TRENDING_UP: TrendingUp16,
  TRIANGLE_EXCLAMATION: TriangleExclamation,
  UMBRELLA: Umbrella16,
  UNDERLINE: Underline16,
  UNLOCKED: Unlocked16,
  VOICE_HIGH: VoiceHigh16,
  VOICE_LOW: VoiceLow16,
  VOICE_MID: VoiceMid16,
  VOICE_THREE: VoiceThree16,
  WORLD: World16,
});
