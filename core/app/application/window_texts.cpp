/*
 * Chooses the table of texts for the user's language. If there is none and the language is written
 * in traditional Chinese, the simplified table is loaded with a function that rewrites it in three
 * steps: first the script, then words that differ, then the signs for rows and columns. The later
 * steps look for traditional signs, so the script must come first.
 */
#include "core/app/application/window_texts.h"

#include "core/runtime/dirs.h"
#include "core/runtime/text_table.h"
#include "core/text/east_asian.h"

#include <QLocale>
#include <QRegularExpression>

/// In Taiwan the word for a row is the one that others have for a column, and for a line of text as well: what the English text
/// says counts.
static QString withOwnRows(QString texts)
{
    static const QRegularExpression line(QStringLiteral("^([^\t\n]*)\t(.*)$"), QRegularExpression::MultilineOption),
        row(QStringLiteral("\\brows?\\b"), QRegularExpression::CaseInsensitiveOption), column(QStringLiteral("\\bcolumns?\\b"), QRegularExpression::CaseInsensitiveOption),
        rowSign(QStringLiteral("行")), columnSign(QStringLiteral("(?<![系排])列"));
    // The matches run over a copy, while texts itself is changed.
    for (auto lines = line.globalMatch(QString(texts)); lines.hasNext();) {
        const QRegularExpressionMatch found = lines.next();
        QString own = found.captured(2);
        // Columns go first. The other way round, a row's 行 would become 列 and then 欄, the sign for
        // a column. The sign stays after 系 and 排, as in 系列.
        if (found.captured(1).contains(column))
            own.replace(columnSign, QStringLiteral("欄"));
        if (found.captured(1).contains(row))
            own.replace(rowSign, QStringLiteral("列"));
        // One sign replaces one sign, so the length stays the same and the positions of later
        // matches still hold.
        texts.replace(found.capturedStart(2), own.size(), own);
    }
    return texts;
}

/// Not only the letters differ from one Chinese to the other.
static QString inTraditionalChinese(const QString &texts)
{
    // The order counts: 文件夾 stands before 文件, or a folder would become 檔案夾 instead of 資料夾.
    static constexpr std::pair<const char16_t *, const char16_t *> words[] = { { u"幻燈片", u"投影片" }, { u"演示文稿", u"簡報" },
        { u"文件夾", u"資料夾" }, { u"文件", u"檔案" }, { u"默認", u"預設" }, { u"打印", u"列印" }, { u"粘貼", u"貼上" }, { u"保存", u"儲存" },
        { u"撤銷", u"復原" }, { u"視頻", u"影片" }, { u"音頻", u"音訊" }, { u"鏈接", u"連結" }, { u"字體", u"字型" }, { u"窗口", u"視窗" },
        { u"菜單", u"功能表" }, { u"屏幕", u"螢幕" }, { u"鼠標", u"滑鼠" }, { u"程序", u"程式" }, { u"信息", u"資訊" }, { u"設置", u"設定" },
        { u"網絡", u"網路" }, { u"服務器", u"伺服器" }, { u"單元格", u"儲存格" }, { u"剪貼板", u"剪貼簿" }, { u"模板", u"範本" } };
    QString all = toChineseScript(texts, ChineseScript::Traditional, true);
    for (const auto &[there, here] : words)
        all.replace(QString::fromUtf16(there), QString::fromUtf16(here));
    return withOwnRows(all);
}

TextTable *createWindowTexts(QObject *parent)
{
    // No path found gives an empty string, not an error.
    const QString own = zrt::i18n::getFilePaths(QStringLiteral("texts.txt")).value(0);
    if (own.isEmpty() && QLocale(zrt::i18n::language()).script() == QLocale::TraditionalHanScript)
        return new TextTable(zrt::dirs::resources() + QLatin1String("/mui/zh_CN/texts.txt"), parent, inTraditionalChinese);
    return new TextTable(own, parent);
}
