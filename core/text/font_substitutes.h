#pragma once
#include "core/text/fonts.h"

// Fonts that documents name, and what stands for them. One line each: names | families to try in order.
// With = for | they have the widths of the originals: lines break at the same places, and nobody misses a font.
constexpr char kFontSubstitutes[] = R"(
Arial, Helvetica, Arial Unicode MS, ArialMT, Helvetica Neue = Liberation Sans, Arimo, Nimbus Sans
Arial Black | DejaVu Sans, Liberation Sans
Times New Roman, Times, TimesNewRomanPSMT = Liberation Serif, Tinos, Nimbus Roman
Courier New, Courier = Liberation Mono, Cousine, Nimbus Mono PS
Arial Narrow, Helvetica Narrow = Liberation Sans Narrow, Nimbus Sans Narrow
Calibri, Calibri Light = Carlito
Cambria = Caladea
Georgia | Gelasio, DejaVu Serif Condensed
Lucida Bright, Lucida Fax | DejaVu Serif
Palatino Linotype, Palatino, Book Antiqua = P052, TeX Gyre Pagella
Century Schoolbook, New Century Schoolbook, Century = C059, TeX Gyre Schola
Bookman Old Style, Bookman = URW Bookman, TeX Gyre Bonum
Century Gothic, Avant Garde, ITC Avant Garde Gothic = URW Gothic, TeX Gyre Adventor
Zapf Chancery, Monotype Corsiva, Lucida Calligraphy = Z003, TeX Gyre Chorus
Verdana, Lucida Grande, Geneva | DejaVu Sans
Tahoma, Trebuchet MS, Comic Sans MS, Lucida Sans Unicode, Lucida Sans | DejaVu Sans Condensed
Segoe UI, Segoe UI Light, Segoe UI Semibold, Aptos, Aptos Display | Liberation Sans, Noto Sans, Open Sans
Open Sans, Droid Sans | Noto Sans, DejaVu Sans Condensed
Corbel, Candara, Gill Sans MT, Gill Sans, Franklin Gothic Book, Franklin Gothic Medium, Tw Cen MT, Lato, Source Sans Pro, Source Sans 3, PT Sans | Carlito
Montserrat, Poppins | DejaVu Sans
Futura, Avenir, Avenir Next | URW Gothic, Carlito
Oswald, Bebas Neue | Liberation Sans Narrow, Nimbus Sans Narrow
Constantia, Garamond, Perpetua, Rockwell | Caladea, Liberation Serif
Goudy Old Style, Bell MT, High Tower Text, Californian FB, Playfair Display, Lora, PT Serif, Source Serif Pro, Crimson Text | Liberation Serif
Merriweather | DejaVu Serif Condensed
Lucida Handwriting, Brush Script MT, Segoe Script, Segoe Print, Bradley Hand ITC, Ink Free, Freestyle Script, Edwardian Script ITC, Dancing Script | Z003, TeX Gyre Chorus
Impact, Haettenschweiler | Anton, Liberation Sans Narrow
Consolas, Lucida Console, Menlo, Monaco, Andale Mono, Cascadia Code, Cascadia Mono | DejaVu Sans Mono
Cambria Math | Latin Modern Math, TeX Gyre Termes Math, Caladea
Symbol | Standard Symbols PS, DejaVu Sans
Wingdings, Wingdings 2, Wingdings 3, Webdings, Monotype Sorts, ZapfDingbats, Zapf Dingbats, ITC Zapf Dingbats, Marlett | DejaVu Sans

Source Han Sans SC, Source Han Sans CN, 思源黑体, 思源黑体 CN, Noto Sans SC = Noto Sans CJK SC
Source Han Serif SC, Source Han Serif CN, 思源宋体, 思源宋体 CN, Noto Serif SC = Noto Serif CJK SC
SimSun, 宋体, NSimSun, 新宋体, SimSun-ExtB, STSong, 华文宋体, STZhongsong, 华文中宋, Songti SC | Noto Serif CJK SC, Noto Sans CJK SC
FangSong, 仿宋, FangSong_GB2312, STFangsong, 华文仿宋 | Noto Serif CJK SC, Noto Sans CJK SC
KaiTi, 楷体, KaiTi_GB2312, STKaiti, 华文楷体, Kaiti SC, LiSu, 隶书, STXingkai, 华文行楷, STXinwei, FZShuTi | AR PL UKai CN, LXGW WenKai, Noto Serif CJK SC, Noto Sans CJK SC
Microsoft YaHei, 微软雅黑, Microsoft YaHei UI, SimHei, 黑体, DengXian, 等线, PingFang SC, Heiti SC, STHeiti, STXihei, 华文细黑, Hiragino Sans GB, YouYuan, 幼圆, FZYaoTi, STHupo, STCaiyun, WenQuanYi Micro Hei, HarmonyOS Sans SC | Noto Sans CJK SC
PMingLiU, 新細明體, MingLiU, 細明體, DFKai-SB, 標楷體 | Noto Serif CJK TC, Noto Sans CJK TC
Microsoft JhengHei, 微軟正黑體, PingFang TC | Noto Sans CJK TC
MS Mincho, ＭＳ 明朝, MS PMincho, ＭＳ Ｐ明朝, Yu Mincho, 游明朝, Hiragino Mincho ProN, ヒラギノ明朝 ProN | Noto Serif CJK JP, Noto Sans CJK JP
MS Gothic, ＭＳ ゴシック, MS PGothic, ＭＳ Ｐゴシック, Meiryo, メイリオ, Yu Gothic, 游ゴシック, Hiragino Sans, ヒラギノ角ゴ ProN | Noto Sans CJK JP
Batang, 바탕, Gungsuh, 궁서 | Noto Serif CJK KR, Noto Sans CJK KR
Malgun Gothic, 맑은 고딕, Gulim, 굴림, Dotum, 돋움, Apple SD Gothic Neo | Noto Sans CJK KR

Angsana New, AngsanaUPC, Cordia New, CordiaUPC, Browallia New, Leelawadee, Leelawadee UI | Noto Sans Thai, Garuda, Loma
Mangal, Nirmala UI, Kokila, Aparajita | Noto Sans Devanagari, Lohit Devanagari
Simplified Arabic, Traditional Arabic, Sakkal Majalla, Arabic Typesetting | Noto Naskh Arabic, Noto Sans Arabic, DejaVu Sans
David, Miriam, Gisha, Levenim MT, Narkisim | Noto Sans Hebrew, DejaVu Sans
)";

// Common fonts whose substitutes have other proportions: texts keep the room that their authors saw.
struct NamedFit {
    const char *name;
    TxFontFit fit;
};
constexpr NamedFit kFontFits[] = {
    { "Aptos", { 0.939, 0.282, -0.011, -0.011 } },
    { "Aptos Display", { 0.939, 0.282, -0.03, -0.03 } },
    { "Arial Black", { 1.1, 0.31, -0.017, -0.017 } },
    { "Candara", { 0.952, 0.269, 0, 0 } },
    { "Comic Sans MS", { 1.102, 0.291, 0.014, 0.014 } },
    { "Consolas", { 0.914, 0.256, -0.052, -0.052 } },
    { "Constantia", { 0.952, 0.269, 0, 0 } },
    { "Corbel", { 0.952, 0.269, 0, 0 } },
    { "Garamond", { 0.862, 0.263, 0, 0 } },
    { "Georgia", { 0.917, 0.219, -0.021, 0 } },
    { "Lucida Sans", { 0.928, 0.236, 0.033, 0 } },
    { "Lucida Sans Unicode", { 0.928, 0.236, 0.033, -0.041 } },
    { "Segoe UI", { 1.079, 0.251, 0, 0 } },
    { "Segoe UI Light", { 1.079, 0.251, 0, 0 } },
    { "Segoe UI Semibold", { 1.079, 0.251, 0, 0 } },
    { "Tahoma", { 1, 0.207, -0.011, -0.006 } },
    { "Trebuchet MS", { 0.939, 0.222, -0.02, -0.02 } },
    { "Verdana", { 1.005, 0.21, 0, 0 } },
};
