/*
 * Translates between locale names and numeric language codes by walking one constant table from
 * top to bottom. An exact match ends the search at once; until then the first row of the same
 * language is kept as second best, and US English answers when neither is found. Both directions
 * therefore give a result for any input, and the order of the rows decides which country stands
 * for a language.
 */
#include "core/runtime/languages.h"
#include "core/runtime/dirs.h"

namespace {

// The first row of a language is the one for its name without a country.
constexpr LanguageRow kLanguages[] = {
    { 0x0409, "en_US" }, { 0x0809, "en_GB" }, { 0x0C09, "en_AU" }, { 0x1009, "en_CA" }, { 0x1409, "en_NZ" },
    { 0x1809, "en_IE" }, { 0x1C09, "en_ZA" }, { 0x4009, "en_IN" }, { 0x4809, "en_SG" },
    { 0x2009, "en_JM" }, { 0x2809, "en_BZ" }, { 0x2C09, "en_TT" }, { 0x3009, "en_ZW" }, { 0x3409, "en_PH" },
    { 0x3C09, "en_HK" }, { 0x4409, "en_MY" },
    { 0x0804, "zh_CN" }, { 0x0404, "zh_TW" }, { 0x0C04, "zh_HK" }, { 0x1004, "zh_SG" }, { 0x1404, "zh_MO" },
    { 0x0411, "ja_JP" }, { 0x0412, "ko_KR" },
    { 0x0407, "de_DE" }, { 0x0807, "de_CH" }, { 0x0C07, "de_AT" }, { 0x1007, "de_LU" }, { 0x1407, "de_LI" },
    { 0x040C, "fr_FR" }, { 0x080C, "fr_BE" }, { 0x0C0C, "fr_CA" }, { 0x100C, "fr_CH" },
    { 0x0C0A, "es_ES" }, { 0x080A, "es_MX" }, { 0x2C0A, "es_AR" }, { 0x340A, "es_CL" }, { 0x240A, "es_CO" },
    { 0x280A, "es_PE" }, { 0x540A, "es_US" },
    { 0x0416, "pt_BR" }, { 0x0816, "pt_PT" }, { 0x0410, "it_IT" }, { 0x0810, "it_CH" },
    { 0x0413, "nl_NL" }, { 0x0813, "nl_BE" }, { 0x041D, "sv_SE" }, { 0x0406, "da_DK" }, { 0x0414, "nb_NO" },
    { 0x0814, "nn_NO" }, { 0x040B, "fi_FI" }, { 0x040F, "is_IS" }, { 0x0425, "et_EE" }, { 0x0426, "lv_LV" },
    { 0x0427, "lt_LT" }, { 0x0415, "pl_PL" }, { 0x0405, "cs_CZ" }, { 0x041B, "sk_SK" }, { 0x040E, "hu_HU" },
    { 0x0418, "ro_RO" }, { 0x0402, "bg_BG" }, { 0x041A, "hr_HR" }, { 0x0424, "sl_SI" }, { 0x241A, "sr_RS" },
    { 0x141A, "bs_BA" }, { 0x042F, "mk_MK" }, { 0x041C, "sq_AL" }, { 0x0408, "el_GR" }, { 0x041F, "tr_TR" },
    { 0x0419, "ru_RU" }, { 0x0422, "uk_UA" }, { 0x0423, "be_BY" }, { 0x043F, "kk_KZ" }, { 0x0443, "uz_UZ" },
    { 0x042C, "az_AZ" }, { 0x042B, "hy_AM" }, { 0x0437, "ka_GE" }, { 0x0450, "mn_MN" },
    { 0x0401, "ar_SA" }, { 0x0C01, "ar_EG" }, { 0x3801, "ar_AE" }, { 0x040D, "he_IL" }, { 0x0429, "fa_IR" },
    { 0x0420, "ur_PK" }, { 0x041E, "th_TH" }, { 0x042A, "vi_VN" }, { 0x0421, "id_ID" }, { 0x043E, "ms_MY" },
    { 0x0464, "fil_PH" }, { 0x0439, "hi_IN" }, { 0x0445, "bn_IN" }, { 0x0845, "bn_BD" }, { 0x0449, "ta_IN" },
    { 0x044A, "te_IN" }, { 0x044B, "kn_IN" }, { 0x044C, "ml_IN" }, { 0x044E, "mr_IN" }, { 0x0447, "gu_IN" },
    { 0x0446, "pa_IN" }, { 0x0461, "ne_NP" }, { 0x045B, "si_LK" }, { 0x0453, "km_KH" }, { 0x0454, "lo_LA" },
    { 0x0455, "my_MM" }, { 0x0451, "bo_CN" }, { 0x0480, "ug_CN" },
    { 0x0403, "ca_ES" }, { 0x0456, "gl_ES" }, { 0x042D, "eu_ES" }, { 0x0452, "cy_GB" }, { 0x083C, "ga_IE" },
    { 0x0491, "gd_GB" }, { 0x046E, "lb_LU" }, { 0x043A, "mt_MT" }, { 0x0436, "af_ZA" }, { 0x0441, "sw_KE" },
    { 0x0434, "xh_ZA" }, { 0x0435, "zu_ZA" }, { 0x045E, "am_ET" },
};
// Must stay the number of en_US, which lcidToLocale falls back to by name.
constexpr int English = 0x0409;

}

int zrt::i18n::localeToLcid(const QString &name)
{
    QString wanted = name;
    wanted.replace(QLatin1Char('-'), QLatin1Char('_'));
    // A script between language and country is no part of these names.
    const QStringList parts = wanted.split(QLatin1Char('_'));
    // zh-Hant-TW is zh_Hant_TW by now and becomes zh_TW, which the table has.
    if (parts.size() == 3)
        wanted = parts.first() + QLatin1Char('_') + parts.last();
    // No row has the number 0, so it can mean that no row of the language has come yet.
    int language = 0;
    for (const LanguageRow &row : kLanguages) {
        const QString known = QLatin1String(row.name);
        if (!known.compare(wanted, Qt::CaseInsensitive))
            return row.lcid;
        // The search goes on after this, as the exact row may stand further down: de_AT passes
        // de_DE first. A country without a row, such as de_BE, keeps 0x0407 from de_DE.
        if (!language && !known.section(QLatin1Char('_'), 0, 0).compare(parts.first(), Qt::CaseInsensitive))
            language = row.lcid;
    }
    return language ? language : English;
}

QString zrt::i18n::lcidToLocale(int lcid)
{
    const LanguageRow *language = nullptr;
    for (const LanguageRow &row : kLanguages) {
        if (row.lcid == lcid)
            return QLatin1String(row.name);
        // The low ten bits are the language, the rest its country: 0x2007 is not listed, but
        // shares 0x007 with 0x0407 and gives de_DE. Bokmål and Nynorsk share 0x014, so an unlisted
        // number of theirs gives nb_NO, the earlier row.
        if (!language && (row.lcid & 0x3FF) == (lcid & 0x3FF))
            language = &row;
    }
    return QLatin1String(language ? language->name : "en_US");
}
