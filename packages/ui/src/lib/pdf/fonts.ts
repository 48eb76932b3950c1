// The addresses of fonts for other alphabets. Some have eight megabytes: each is read when a document needs it.

export { default as arabic } from "../../../../../node_modules/@embedpdf/fonts-arabic/fonts/NotoNaskhArabic-Regular.ttf?url";
export { default as hebrew } from "../../../../../node_modules/@embedpdf/fonts-hebrew/fonts/NotoSansHebrew-Regular.ttf?url";
export { default as japanese } from "../../../../../node_modules/@embedpdf/fonts-jp/fonts/NotoSansJP-Regular.otf?url";
export { default as korean } from "../../../../../node_modules/@embedpdf/fonts-kr/fonts/NotoSansKR-Regular.otf?url";
export { default as latin } from "../../../../../node_modules/@embedpdf/fonts-latin/fonts/NotoSans-Regular.ttf?url";
export { default as simplifiedChinese } from "../../../../../node_modules/@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf?url";
export { default as traditionalChinese } from "../../../../../node_modules/@embedpdf/fonts-tc/fonts/NotoSansHant-Regular.otf?url";
