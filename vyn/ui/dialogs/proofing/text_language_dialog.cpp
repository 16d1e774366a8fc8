// The language of the selected text: its spelling and its dates follow it.
#include "core/app/application/application.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/layer/format_guard.h"
#include "core/markup/languages.h"
#include "core/text/font_info.h"
#include "core/text/text_format.h"
#include "core/text/written_language.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QDialogButtonBox>
#include <QIcon>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QLocale>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

#include <map>

namespace {

/// The tags that files write, without those that only this program would understand.
std::map<QString, int> knownLanguages()
{
    // The key is the name, so the languages come out sorted and without doubles: locale.name()
    // leaves out the script, several locales can therefore lead to one number, and emplace() keeps
    // the first. The C locale counts as 0 and drops out.
    std::map<QString, int> languages;
    for (const QLocale &locale : QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        constexpr int FirstOwnNumber = 0xF000;
        const int number = locale.language() == QLocale::C ? 0 : dml::languageNumber(locale.name().replace(QLatin1Char('_'), QLatin1Char('-')));
        if (number > 0 && number < FirstOwnNumber)
            languages.emplace(textLanguageName(number), number);
    }
    return languages;
}

/// What stays in its language: words in letters that the new one doesn't have. Who marks nothing else means them.
std::map<int, std::vector<TextPiece>> wordsOfOthers(const TextTarget &texts, int language)
{
    static const QRegularExpression word(QStringLiteral("\\p{L}[\\p{L}\\p{M}]*"));
    const QByteArray wanted = localeOfLanguage(language);
    std::map<int, std::vector<TextPiece>> others;
    // Stays true only while the new language can write none of the words seen. All runs have a say
    // in it, so the others can be dropped only at the end.
    bool areAll = true;
    texts.readRuns([&](IKTextFont *font, const TextPiece &run) {
        if (font->GetPropA(Chp::Math, nullptr))
            return S_OK;
        const int stated = font->GetLanguageID();
        const QByteArray own = localeOfLanguage(stated);
        const QString text = run.text();
        std::vector<TxBeanGCPRange> kept; // words side by side with what stands between them
        bool isOther = false;
        for (auto words = word.globalMatch(text); words.hasNext();) {
            const QRegularExpressionMatch match = words.next();
            const bool isForeign = !isWrittenWith(wanted, match.captured()), wasOther = isOther;
            areAll = areAll && isForeign;
            // A word stays only if the language of its run has a locale and can write it. A
            // foreign word that neither language can write takes the new one.
            isOther = isForeign && !own.isEmpty() && isWrittenWith(own, match.captured());
            // A stretch opens at the first kept word and grows to the end of each further one,
            // until another word breaks it. With “Привет мир abc” in a Russian run that starts at
            // 10, and German wanted, it opens as {10, 0}, grows to {10, 6} and then {10, 10}, and
            // “abc” ends it.
            if (isOther && !wasOther)
                kept.push_back({ run.start() + match.capturedStart(), 0 });
            if (isOther)
                kept.back().length = run.start() + match.capturedEnd() - kept.back().start;
        }
        for (const TxBeanGCPRange &stretch : kept)
            others[stated].push_back(run.part(stretch));
        return S_OK;
    });
    return areAll ? std::map<int, std::vector<TextPiece>>() : others;
}

// dialogUpdate() fills the list and gives each item a rank, filter() hides what doesn't match and
// makes the best-ranked of the rest current, and accept() marks the text with the current item.
class KxTextLanguageDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxTextLanguageDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_filter(new QLineEdit(this))
        , m_list(new QListWidget(this))
    {
        setWindowTitle(tr("Set Language"));
        setWndClassName(this, "KxTextLanguageDlg");
        auto *label = new QLabel(tr("&Mark selected text as:"), this);
        label->setBuddy(m_filter);
        m_filter->setPlaceholderText(tr("Search"));
        m_list->setAccessibleName(tr("Languages"));
        m_filter->setClearButtonEnabled(true);
        m_list->setMinimumSize(int(KQIVStyle::dpiScaled(320)), int(KQIVStyle::dpiScaled(260)));
        auto *note = new QLabel(tr("Spelling can be checked in languages marked with A"), this);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
        auto *column = new QVBoxLayout(this);
        for (QWidget *widget : std::initializer_list<QWidget *> { label, m_filter, m_list, note, buttons })
            column->addWidget(widget);
        connect(m_filter, &QLineEdit::textChanged, this, &KxTextLanguageDlg::filter);
        connect(m_list, &QListWidget::itemActivated, this, &KxTextLanguageDlg::accept);
        // filter() leaves no current item when nothing matches, which turns OK off.
        connect(m_list, &QListWidget::currentItemChanged, this,
            [buttons](QListWidgetItem *item) { buttons->button(QDialogButtonBox::Ok)->setEnabled(item); });
        connect(buttons, &QDialogButtonBox::accepted, this, &KxTextLanguageDlg::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    int dialogType() const override { return TextLanguageDialog; }

    HRESULT dialogUpdate() override
    {
        int current = 0;
        // S_FALSE ends the reading, so the first run alone decides. Without text the language
        // stays 0.
        textsToMark(objParam()).readRuns([&](IKTextFont *font, const TextPiece &) {
            current = font->GetLanguageID();
            return S_FALSE;
        });
        const QIcon sign = QIcon::fromTheme(QStringLiteral("tools-check-spelling"));
        // What can be checked is what most people look for.
        for (const bool checked : { true, false }) {
            for (const auto &[name, number] : knownLanguages()) {
                if (SpellChecker::instance()->hasDictionary(number) != checked)
                    continue;
                auto *item = new QListWidgetItem(checked ? sign : QIcon(), name, m_list);
                item->setData(Qt::UserRole, number);
                const QLocale locale(dml::languageTag(number));
                // Who looks for a country means its main language, who looks for a language its main country.
                const bool isMainCountry = QLocale(locale.language()).country() == locale.country(),
                           isMainLanguage = QLocale(QLocale::AnyLanguage, locale.country()).language() == locale.language(),
                           isLikeText = locale.language() == QLocale(dml::languageTag(current)).language();
                // An item in the text's own language gets at least 3 and one in another at most 2,
                // so filter() prefers it whenever it is among the matches. If its country is also
                // the main one of the language, and the language the main one of the country, it
                // gets 3 + 1 + 1 = 5.
                item->setData(RankRole, 3 * isLikeText + isMainCountry + isMainLanguage);
                if (number == current)
                    m_list->setCurrentItem(item);
            }
        }
        // The text may have a language that the list doesn't hold, and OK needs a current item.
        if (!m_list->currentItem())
            m_list->setCurrentRow(0);
        m_filter->setFocus();
        return S_OK;
    }

    void accept() override
    {
        const QListWidgetItem *chosen = m_list->currentItem();
        // With nothing left by the filter there is no language to set, and the dialog stays open.
        if (!chosen || chosen->isHidden())
            return;
        const int language = chosen->data(Qt::UserRole).toInt();
        KFormatTransGuard step(KxApplication::coreApplication(), tr("Set Language"), true);
        step.start();
        const TextTarget texts = textsToMark(objParam(), true);
        // Read before the next line writes the new language over all the runs, since the map is
        // keyed by the languages they have now.
        const auto others = wordsOfOthers(texts, language);
        IKFontInfo(texts).SetLanguageID(language);
        // Gives the kept words their former language back before commit(), so both writes belong
        // to the same step.
        for (const auto &[own, words] : others)
            IKFontInfo(TextTarget(words)).SetLanguageID(own);
        step.commit();
        KxShellDialog::accept();
    }

private:
    enum { RankRole = Qt::UserRole + 1 }; ///< of what is found, the highest is meant

    void filter(const QString &text)
    {
        // Only a greater rank replaces the best, so ranks 2, 5, 5 choose the second item. Items
        // that can be checked come first in the list and so win ties. Hidden ones count as -1 and
        // never win; if all are hidden, best stays null and no item is current. An empty text
        // matches everything.
        QListWidgetItem *best = nullptr;
        int most = -1;
        for (int i = 0; i < m_list->count(); ++i) {
            QListWidgetItem *item = m_list->item(i);
            item->setHidden(!item->text().contains(text, Qt::CaseInsensitive));
            const int rank = item->isHidden() ? -1 : item->data(RankRole).toInt();
            if (rank > most)
                best = item, most = rank;
        }
        m_list->setCurrentItem(best);
    }

    QLineEdit *m_filter;
    QListWidget *m_list;
};

}

IShellDialogInit *makeTextLanguageDialog(QWidget *parent)
{
    return new KxTextLanguageDlg(parent);
}

#include "text_language_dialog.moc"
