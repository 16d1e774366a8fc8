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
Verdana, Geneva | DejaVu Sans
Lucida Grande, Lucida Sans Unicode, Lucida Sans | Noto Sans, DejaVu Sans
Tahoma, Trebuchet MS, Comic Sans MS | DejaVu Sans Condensed
Segoe UI, Segoe UI Light, Segoe UI Semibold, Aptos, Aptos Display | Liberation Sans, Noto Sans, Open Sans
Roboto, Archivo, Avenir, Avenir Next, Barlow, Exo 2, IBM Plex Sans, Karla, Libre Franklin, Outfit, Figtree, Urbanist | Liberation Sans, Noto Sans
Open Sans, Droid Sans, Inter, Lexend, Montserrat, Poppins, DM Sans, Fira Sans, Manrope, Mulish, Nunito, Nunito Sans, Oxygen, Plus Jakarta Sans, Public Sans, Raleway, Rubik, Ubuntu, Work Sans, Merriweather Sans | Noto Sans, DejaVu Sans Condensed
Corbel, Candara, Gill Sans MT, Gill Sans, Franklin Gothic Book, Franklin Gothic Medium, Tw Cen MT, Lato, Source Sans Pro, Source Sans 3, PT Sans, Cabin, Titillium Web | Carlito
Futura, Comfortaa, Josefin Sans, Quicksand | URW Gothic, Carlito
Oswald, Bebas Neue, Barlow Condensed, Roboto Condensed, Open Sans Condensed | Liberation Sans Narrow, Nimbus Sans Narrow
Constantia, Perpetua, Rockwell | Caladea, Liberation Serif
Garamond, EB Garamond, Cormorant Garamond, Goudy Old Style, Bell MT, High Tower Text, Californian FB, Crimson Text | Liberation Serif
Playfair Display, PT Serif, Spectral | P052, Caladea, Liberation Serif
Merriweather, Arvo, Bitter, Lora, Roboto Slab, Source Serif Pro, Source Serif 4 | Noto Serif, DejaVu Serif Condensed
Libre Baskerville | DejaVu Serif
Lucida Handwriting, Brush Script MT, Segoe Script, Segoe Print, Bradley Hand ITC, Ink Free, Freestyle Script, Edwardian Script ITC, Dancing Script | Z003, TeX Gyre Chorus
Impact, Haettenschweiler | Anton, Liberation Sans Narrow
Consolas, Lucida Console, Menlo, Monaco, Andale Mono, Cascadia Code, Cascadia Mono, Fira Code, Fira Mono, IBM Plex Mono, Inconsolata, JetBrains Mono, Roboto Mono, Source Code Pro, Space Mono, Ubuntu Mono, Hack, Iosevka, Anonymous Pro | DejaVu Sans Mono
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

// The room of common fonts, whatever stands for them: texts break where their authors saw it. Widths are those of
// running text; 0 means that nobody measured it.
struct NamedRoom {
    const char *name;
    // Shares of the letter size. Georgia has 0.917 above the baseline and 0.219 below, together
    // 1.136, so letters of 20 points need a line of about 22.7 points. Its width of 0.446 grows to
    // 0.519 in bold, about 16 percent more, which is why bold has a number of its own: a line that
    // just fits in regular letters would break earlier in bold.
    double ascent, descent, width, boldWidth;
};
// One row for each name, in the order of the character codes, which puts "PT Sans" before
// "Playfair Display" because capitals come before small letters. Candara, Constantia and Corbel
// have 0 for both widths but a real ascent and descent, so a width must be tested before it is
// used as a factor or divisor, while their heights hold regardless. Equal widths, as in Consolas
// with 0.55 twice, mean that bold takes no more room, not that the bold value is unknown.
constexpr NamedRoom kFontRooms[] = {
    { "Aptos", 0.939, 0.282, 0.433, 0.47 },
    { "Aptos Display", 0.939, 0.282, 0.407, 0.442 },
    { "Archivo", 0.878, 0.21, 0.44, 0.472 },
    { "Arial Black", 1.1, 0.31, 0.555, 0.555 },
    { "Arvo", 0.961, 0.274, 0.488, 0.519 },
    { "Avenir", 1, 0.366, 0.451, 0.474 },
    { "Avenir Next", 1, 0.366, 0.457, 0.49 },
    { "Barlow", 1, 0.2, 0.431, 0.444 },
    { "Barlow Condensed", 1, 0.2, 0.341, 0.365 },
    { "Bebas Neue", 0.9, 0.3, 0.342, 0.342 },
    { "Bitter", 0.935, 0.265, 0.465, 0.474 },
    { "Cabin", 0.965, 0.25, 0.422, 0.431 },
    { "Candara", 0.952, 0.269, 0, 0 },
    { "Comfortaa", 0.881, 0.234, 0.524, 0.528 },
    { "Comic Sans MS", 1.102, 0.291, 0.472, 0.509 },
    { "Consolas", 0.914, 0.256, 0.55, 0.55 },
    { "Constantia", 0.952, 0.269, 0, 0 },
    { "Corbel", 0.952, 0.269, 0, 0 },
    { "Cormorant Garamond", 0.924, 0.287, 0.394, 0.398 },
    { "Crimson Text", 0.949, 0.351, 0.396, 0.433 },
    { "DM Sans", 0.992, 0.31, 0.466, 0.493 },
    { "EB Garamond", 1.007, 0.298, 0.385, 0.424 },
    { "Exo 2", 0.999, 0.201, 0.455, 0.474 },
    { "Figtree", 0.95, 0.25, 0.449, 0.463 },
    { "Fira Sans", 0.935, 0.265, 0.458, 0.459 },
    { "Garamond", 0.862, 0.263, 0.39, 0.42 },
    { "Georgia", 0.917, 0.219, 0.446, 0.519 },
    { "IBM Plex Sans", 1.025, 0.275, 0.451, 0.473 },
    { "Impact", 1.009, 0.211, 0.407, 0.407 },
    { "Inter", 0.969, 0.241, 0.478, 0.492 },
    { "Josefin Sans", 0.75, 0.25, 0.456, 0.485 },
    { "Karla", 0.917, 0.252, 0.457, 0.478 },
    { "Lato", 0.987, 0.213, 0.435, 0.446 },
    { "Lexend", 1, 0.25, 0.49, 0.519 },
    { "Libre Baskerville", 0.97, 0.27, 0.517, 0.53 },
    { "Libre Franklin", 0.966, 0.246, 0.465, 0.481 },
    { "Lora", 1.006, 0.274, 0.468, 0.482 },
    { "Lucida Grande", 0.967, 0.211, 0.492, 0.523 },
    { "Lucida Sans", 0.928, 0.236, 0.493, 0.52 },
    { "Lucida Sans Unicode", 0.928, 0.236, 0.493, 0.493 },
    { "Manrope", 1.066, 0.3, 0.46, 0.485 },
    { "Merriweather", 0.984, 0.273, 0.485, 0.499 },
    { "Montserrat", 0.968, 0.251, 0.503, 0.53 },
    { "Mulish", 1.005, 0.25, 0.464, 0.482 },
    { "Nunito", 1.011, 0.353, 0.452, 0.47 },
    { "Nunito Sans", 1.011, 0.353, 0.452, 0.47 },
    { "Open Sans", 1.069, 0.293, 0.469, 0.503 },
    { "Oswald", 1.193, 0.289, 0.363, 0.411 },
    { "Outfit", 1, 0.26, 0.445, 0.461 },
    { "Oxygen", 1.027, 0.236, 0.451, 0.477 },
    { "PT Sans", 1.018, 0.276, 0.431, 0.431 },
    { "PT Serif", 1.039, 0.286, 0.448, 0.484 },
    { "Playfair Display", 1.082, 0.251, 0.452, 0.463 },
    { "Plus Jakarta Sans", 1.038, 0.222, 0.468, 0.484 },
    { "Poppins", 1.05, 0.35, 0.5, 0.515 },
    { "Public Sans", 0.95, 0.225, 0.468, 0.479 },
    { "Quicksand", 1, 0.25, 0.465, 0.489 },
    { "Raleway", 0.94, 0.234, 0.463, 0.481 },
    { "Roboto", 0.928, 0.244, 0.445, 0.452 },
    { "Roboto Condensed", 0.928, 0.244, 0.396, 0.403 },
    { "Roboto Slab", 1.048, 0.271, 0.475, 0.48 },
    { "Rubik", 0.935, 0.25, 0.468, 0.501 },
    { "Segoe UI", 1.079, 0.251, 0.443, 0.475 },
    { "Source Sans 3", 1.024, 0.4, 0.418, 0.443 },
    { "Source Sans Pro", 0.984, 0.273, 0.418, 0.443 },
    { "Source Serif 4", 1.036, 0.335, 0.479, 0.494 },
    { "Spectral", 1.059, 0.463, 0.446, 0.464 },
    { "Tahoma", 1, 0.207, 0.448, 0.51 },
    { "Titillium Web", 1.133, 0.388, 0.421, 0.435 },
    { "Trebuchet MS", 0.939, 0.222, 0.45, 0.477 },
    { "Ubuntu", 0.932, 0.189, 0.455, 0.48 },
    { "Verdana", 1.005, 0.21, 0.512, 0.571 },
    { "Work Sans", 0.93, 0.243, 0.499, 0.502 },
};
