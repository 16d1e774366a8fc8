/*
 * Holds one tab of header and footer choices together with its preview. read() fills the tab from
 * one page, compare() blanks or half-ticks what differs on further pages, and remember() then
 * notes the state that later counts as untouched. write() uses that state to decide what reaches a
 * page's settings, and refresh() keeps the enabled fields and the preview in step with the ticks.
 * Words taken from all pages are kept in a table shared by all tabs, so that they can be offered
 * again.
 */
#include "vyn/ui/dialogs/insert/header_footer_page.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/runtime/name_list.h"
#include "core/runtime/text_table.h"
#include "core/text/field.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/dialogs/insert/date_time_dialog.h"
#include "vyn/view/painting/slide_painting.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QRadioButton>

// One bit for each type, so that a set of types fits into one number: type 3 gives 8, and types 0
// and 3 together give 9. Types have to stay below the bits of an unsigned.
static constexpr unsigned bit(PlaceholderType type) { return 1u << type; }
static constexpr unsigned Footers
    = bit(PlaceholderDate) | bit(PlaceholderSlideNumber) | bit(PlaceholderHeader) | bit(PlaceholderFooter);

// ---- Preview

KHeadersFootersPreview::KHeadersFootersPreview(QWidget *parent)
    : QWidget(parent)
{
    // Eight text lines high and as wide, so the preview grows with the font.
    const int side = fontMetrics().height() * 8;
    setFixedSize(side, side);
}

// Collects places as fractions of the page, so that painting needs no units. With 20 twips to a
// point, a shape at x 360 on a page 14400 wide is kept as 360 * 20 / 14400 = 0.5.
void KHeadersFootersPreview::setPage(ISlideBase *page)
{
    m_places.clear();
    if (!page)
        return;
    float width = 0, height = 0;
    // Masters, layouts and slides are measured by the slide size; other pages, such as notes and
    // handouts, by the notes size.
    const bool isSlide = page->getCategory() == CategoryMaster || page->getCategory() == CategoryLayout || page->getCategory() == CategorySlide;
    IPageSetup *setup = page->getPresentation()->pageSetup();
    isSlide ? setup->getSlideWidth(&width) : setup->getNotesWidth(&width);
    isSlide ? setup->getSlideHeight(&height) : setup->getNotesHeight(&height);
    // At least 1 each way, as the sizes are divisors below.
    m_size = QSizeF(std::max(width, 1.f), std::max(height, 1.f));
    const auto add = [this](ISlideBase *from, unsigned types) {
        for (VynIndividualShape *shape : slidePlaceholders(from)) {
            const QRectF place = pageRectOf(shape);
            if (bit(shape->placeholderType()) & types)
                m_places.append({ bit(shape->placeholderType()),
                    { place.x() * TwipsPerPoint / m_size.width(), place.y() * TwipsPerPoint / m_size.height(),
                        place.width() * TwipsPerPoint / m_size.width(), place.height() * TwipsPerPoint / m_size.height() } });
        }
    };
    // Footers that the slide doesn't show yet will stand where its master has them.
    ISlideBase *master = page;
    // Climbs until a page follows no other, which may take more than one step, as from a slide
    // over its layout to the master.
    while (ISlideBase *followed = master->getFollowedSlide())
        master = followed;
    if (master != page)
        add(master, Footers);
    // The page's own placeholders come with all types and after those of the master, so they are
    // painted on top. A footer that both have is listed twice.
    add(page, ~0u);
    update();
}

void KHeadersFootersPreview::setShown(unsigned types)
{
    // Only the line strength depends on this, so the places stay and a repaint is enough.
    m_shown = types;
    update();
}

void KHeadersFootersPreview::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    // Two pixels are left free so that the outline isn't cut off at the edge. In a widget of 128
    // by 128, a page of 4:3 becomes 126 by 94.5 and is then centred.
    QRectF page(QPointF(), m_size.scaled(QSizeF(size()) - QSizeF(2, 2), Qt::KeepAspectRatio));
    page.moveCenter(QRectF(rect()).center());
    const auto color = [](const char *key, const QColor &standard) { return getThemeColor("KFundamentalPreview", key, standard); };
    const QColor ink = color("Content", Qt::black);
    painter.fillRect(page, color("Background", Qt::white));
    painter.setPen(ink);
    painter.drawRect(page);
    // Strong lines mean what is switched on, dots what this dialog doesn't change.
    QPen dotted(color("ContentLight", Qt::black), 1, Qt::CustomDashLine, Qt::FlatCap);
    dotted.setDashPattern({ 1, 1 });
    for (const Place &place : qAsConst(m_places)) {
        const QRectF frame(page.x() + place.rect.x() * page.width(), page.y() + place.rect.y() * page.height(),
            place.rect.width() * page.width(), place.rect.height() * page.height());
        // Three cases: a footer part that is on gets a solid line of 2, one that is off a solid
        // line of 1, and other placeholders get the dots.
        painter.setPen(place.type & Footers ? QPen(ink, place.type & m_shown ? 2 : 1) : dotted);
        painter.drawRect(frame);
    }
}

// ---- The tab

/// Remembers what it said between changes at different places: a slide number that nobody touched stays one, whatever people write
/// before and behind it.
class KFooterLine : public QLineEdit {
public:
    KFooterLine()
    {
        // Compares the latest edit with everything changed since the last step. If that earlier
        // change starts at 0 and added 3, an edit starting at 9 lies beyond its end, so the text
        // before the edit is kept as a step. An edit starting at 3 still touches it and continues
        // the same step.
        connect(this, &QLineEdit::textChanged, this, [this](const QString &text) {
            const ChangedWords before = changedWords(m_steps.last(), m_now), change = changedWords(m_now, text);
            const bool isElsewhere = change.start > before.start + before.added || change.start + change.removed < before.start;
            // Without the second test, the first edit could store the text that people found a
            // second time.
            if (isElsewhere && m_now != m_steps.last())
                m_steps.append(m_now);
            m_now = text;
        });
    }
    // Has to follow text set by the program, which otherwise would count as an edit. remember()
    // sees to that.
    void begin() { m_steps = QStringList { m_now = text() }; }
    void write(IHeaderFooter *settings, HRESULT (IHeaderFooter::*set)(const WCHAR *), const QString &text) const
    {
        // Replays the steps in order, leaving out the first, which was there before. With the
        // steps "3" and "My 3" and the final text "My 3!", the setter gets "My 3" and then "My
        // 3!", so each call brings a change at one place.
        for (const QString &step : m_steps.mid(1))
            (settings->*set)(wstr(step));
        (settings->*set)(wstr(text));
    }

private:
    // Begins with one empty entry because the handler above calls last(), which needs a list that
    // isn't empty, even before begin().
    QStringList m_steps { QString() }; ///< the first is what people found
    QString m_now;
};

KHeaderFooterPage::KHeaderFooterPage(bool hasHeader, const QString &title, const QString &number, QWidget *parent)
    : QWidget(parent)
    , m_date(new QCheckBox(tr("&Date and time")))
    , m_number(new QCheckBox(number))
    , m_header(new QCheckBox(tr("&Header")))
    , m_footer(new QCheckBox(tr("&Footer")))
    , m_updates(new QRadioButton(tr("&Update automatically")))
    , m_fixed(new QRadioButton(tr("Fi&xed")))
    , m_format(new QComboBox)
    , m_language(new QComboBox)
    , m_fixedText(new QLineEdit)
    , m_headerText(new KFooterLine)
    , m_footerText(new KFooterLine)
    , m_preview(new KHeadersFootersPreview)
    , m_side(new QVBoxLayout)
{
    const int indent = fontMetrics().height();
    auto *box = new QGroupBox(title);
    auto *grid = new QGridLayout(box);
    grid->setColumnMinimumWidth(0, indent);
    grid->setColumnMinimumWidth(1, indent);
    grid->setColumnStretch(2, 1);
    int row = 0;
    // Puts each widget into a new row and lets it reach to the last of three columns: column 0
    // spans 3, column 2 spans 1.
    const auto add = [&](QWidget *widget, int column) { grid->addWidget(widget, row++, column, 1, 3 - column); };
    auto *language = new QWidget;
    auto *languageRow = new QHBoxLayout(language);
    auto *label = new QLabel(tr("&Language:"));
    label->setBuddy(m_language);
    languageRow->setContentsMargins({});
    languageRow->addWidget(label);
    languageRow->addWidget(m_language, 1);
    add(m_date, 0);
    add(m_updates, 1);
    add(m_format, 2);
    add(language, 2);
    add(m_fixed, 1);
    add(m_fixedText, 2);
    if (hasHeader) {
        add(m_header, 0);
        add(m_headerText, 1);
    } else {
        // Without a header the two widgets still exist, so that the other methods need no null
        // checks. The parent owns them, and hide() is what marks the tab: isHidden() is later
        // asked to learn whether there is a header. It stays false for a header on a tab that is
        // merely behind the other.
        m_header->setParent(this);
        m_headerText->setParent(this);
        m_header->hide();
        m_headerText->hide();
    }
    add(m_number, 0);
    add(m_footer, 0);
    add(m_footerText, 1);
    grid->setRowStretch(row, 1);
    for (QLineEdit *edit : std::initializer_list<QLineEdit *> { m_fixedText, m_headerText, m_footerText })
        edit->setMaxLength(255);
    for (QComboBox *box : { m_format, m_language })
        box->setSizeAdjustPolicy(QComboBox::AdjustToContents);

    auto *frame = new QGroupBox(tr("Preview"));
    auto *inFrame = new QVBoxLayout(frame);
    inFrame->addWidget(m_preview, 0, Qt::AlignCenter);
    m_side->addWidget(frame);
    m_side->addStretch();
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(box, 1);
    layout->addLayout(m_side);

    for (QCheckBox *check : { m_date, m_number, m_header, m_footer })
        connect(check, &QCheckBox::stateChanged, this, &KHeaderFooterPage::refresh);
    // One of the two radio buttons is enough, since they exclude each other and a switch toggles
    // both.
    connect(m_fixed, &QRadioButton::toggled, this, &KHeaderFooterPage::refresh);
    // Whoever chooses it wants to write.
    const std::pair<QAbstractButton *, QLineEdit *> texts[] = { { m_fixed, m_fixedText }, { m_header, m_headerText }, { m_footer, m_footerText } };
    for (const auto &[check, edit] : texts) {
        // clicked comes from people only, not from setChecked(), so read() doesn't move the focus.
        connect(check, &QAbstractButton::clicked, edit, [edit = edit](bool on) {
            if (on)
                edit->setFocus();
        });
    }
    // Keeps the format number when the dates are listed anew in another language. Before the first
    // fill the index is -1 and becomes 0.
    connect(m_language, QOverload<int>::of(&QComboBox::currentIndexChanged), this, [this] {
        const int format = std::max(m_format->currentIndex(), 0);
        m_format->clear();
        m_format->addItems(datesIn(m_language->currentData().toInt()));
        m_format->setCurrentIndex(format);
    });
}

void KHeaderFooterPage::addBelowPreview(QWidget *widget)
{
    // Position 1 lies between the preview frame and the stretch. A second widget would land above
    // the first.
    m_side->insertWidget(1, widget);
}

// Fills the tab and makes the result the untouched state. Each part comes from the first settings
// unless those don't show it and the second ones do; with the date off on the notes master and on
// for handouts, the date is read from the handouts while the rest may still come from the notes.
void KHeaderFooterPage::read(IHeaderFooter *settings, ISlideBase *previewed, IHeaderFooter *also)
{
    // With nothing to read the whole tab is switched off, and write() has nothing to tell apart.
    if (!settings)
        return setEnabled(false);
    const auto showing = [=](BOOL (IHeaderFooter::*flag)()) { return also && !(settings->*flag)() && (also->*flag)() ? also : settings; };
    IHeaderFooter *const ofDate = showing(&IHeaderFooter::GetDateFlag), *const ofNumber = showing(&IHeaderFooter::GetSlideNumberFlag),
                  *const ofHeader = showing(&IHeaderFooter::GetHeaderFlag), *const ofFooter = showing(&IHeaderFooter::GetFooterFlag);
    const auto *own = previewed ? dynamic_cast<KPresentation *>(previewed->getPresentation()) : nullptr;
    m_presentation = own ? own->identity() : QString();
    zbase::tv_bstr date, header, footer;
    ofDate->GetUserDate(date.put());
    ofHeader->GetHeader(header.put());
    ofFooter->GetFooter(footer.put());
    // Comes before the format is chosen, as changing the language is what fills the format box.
    // The bounds then keep a format number outside the list on its first or last entry.
    fillWithLanguages(m_language, ofDate->GetDateLanguage());
    m_format->setCurrentIndex(qBound(0, ofDate->GetFormatId(), m_format->count() - 1));
    // compare() may have left half-ticked boxes, which makes them three-state. Without this,
    // people could click their way to the half tick again.
    for (QCheckBox *check : { m_date, m_number, m_header, m_footer })
        check->setTristate(false);
    m_date->setChecked(ofDate->GetDateFlag());
    m_number->setChecked(ofNumber->GetSlideNumberFlag());
    m_header->setChecked(ofHeader->GetHeaderFlag());
    m_footer->setChecked(ofFooter->GetFooterFlag());
    (ofDate->GetTodayDateFlag() || date.empty() ? m_updates : m_fixed)->setChecked(true);
    // A date that updates leaves the fixed line empty, even if a fixed text is stored beside it.
    m_fixedText->setText(ofDate->GetTodayDateFlag() ? QString() : date.toQString());
    m_headerText->setText(header.toQString());
    m_footerText->setText(footer.toQString());
    // What the first page says, for compare() to measure others against and for write() to fall
    // back on. Taken before remember(), which may put earlier words into empty lines.
    m_first = { m_date->isChecked(), m_number->isChecked(), m_footer->isChecked(), m_fixedText->text(), m_footerText->text() };
    m_preview->setPage(previewed);
    refresh();
    remember();
}

/// Words that people took from all pages since the program began: who ticks them again means the same.
static QHash<QString, QString> s_taken;

QString KHeaderFooterPage::nameOf(const QLineEdit *edit) const
{
    // Presentation, kind of tab and line make up the key. For an identity X, the footer of a tab
    // without a header is "X 1 2" and the header of one that has it is "X 0 1".
    return QStringLiteral("%1 %2 %3").arg(m_presentation).arg(m_header->isHidden()).arg(edit == m_fixedText ? 0 : edit == m_headerText ? 1 : 2);
}

void KHeaderFooterPage::takeAway(IHeaderFooter *settings, HRESULT (IHeaderFooter::*set)(const WCHAR *), const QLineEdit *edit) const
{
    // The words are kept before the setting is emptied. When several masters are written, each
    // call stores the same words again.
    s_taken[nameOf(edit)] = edit->text();
    (settings->*set)(u"");
}

void KHeaderFooterPage::remember()
{
    const std::pair<QCheckBox *, QLineEdit *> lines[] = { { m_date, m_fixedText }, { m_header, m_headerText }, { m_footer, m_footerText } };
    for (const auto &[check, edit] : lines) {
        // Only a part that is off and has an empty line gets its old words back; a half tick or a
        // text that is there is left alone.
        const QString taken = check->checkState() == Qt::Unchecked && edit->text().isEmpty() ? s_taken.value(nameOf(edit)) : QString();
        if (taken.isEmpty())
            continue;
        edit->setText(taken);
        if (edit == m_fixedText)
            m_fixed->setChecked(true);
    }
    // Noted after the words were put back, so that these don't count as something people touched.
    // The footer lines begin their steps here for the same reason.
    m_dateRead = chosenDate();
    m_headerRead = chosenHeader();
    m_footerRead = chosenFooter();
    m_numberRead = m_number->checkState();
    m_headerText->begin();
    m_footerText->begin();
}

// Called for each further page after read(). A half tick stays once it is set, even if later pages
// agree with the first. The header isn't compared.
void KHeaderFooterPage::compare(IHeaderFooter *settings)
{
    if (!settings)
        return;
    const std::tuple<QCheckBox *, bool, bool> flags[] = { { m_date, m_first.date, settings->GetDateFlag() },
        { m_number, m_first.number, settings->GetSlideNumberFlag() }, { m_footer, m_first.footer, settings->GetFooterFlag() } };
    for (const auto &[check, first, other] : flags) {
        if (first != other)
            check->setCheckState(Qt::PartiallyChecked);
    }
    zbase::tv_bstr date, footer;
    settings->GetUserDate(date.put());
    settings->GetFooter(footer.put());
    // A fixed date that differs from the first page's empties the line; a page whose date updates
    // doesn't. The first page's text stays in m_first.
    if (!settings->GetTodayDateFlag() && date.toQString() != m_first.fixed)
        m_fixedText->clear();
    if (footer.toQString() != m_first.footerText)
        m_footerText->clear();
    refresh();
    // The half ticks and emptied lines are now the state that counts as untouched.
    remember();
}

QString KHeaderFooterPage::languageLeft() const
{
    const QVariantList now = chosenDate();
    // Names the language that was read if another is chosen now: read at index 0 and changed to 1,
    // it gives the text of entry 0. Otherwise the result is empty. The box is asked first, as it
    // is disabled when the date is off or fixed, and also on a tab that read() switched off, where
    // no date was noted.
    return m_language->isEnabled() && now.last() != m_dateRead.last() ? m_language->itemText(m_dateRead.last().toInt()) : QString();
}

QVariantList KHeaderFooterPage::chosenDate() const
{
    // The order matters: write() takes the fixed text from position 2, and languageLeft() takes
    // the language from the end.
    return { m_date->checkState(), m_fixed->isChecked(), m_fixedText->text(), m_format->currentIndex(), m_language->currentIndex() };
}

QVariantList KHeaderFooterPage::chosenHeader() const
{
    // Position 1 is the text; write() looks it up there in the footer's list, which is built the
    // same way.
    return { m_header->checkState(), m_headerText->text() };
}

QVariantList KHeaderFooterPage::chosenFooter() const
{
    return { m_footer->checkState(), m_footerText->text() };
}

void KHeaderFooterPage::refresh()
{
    // isChecked() is also true for a half tick, so the fields of a part that differs between pages
    // can still be edited.
    const bool date = m_date->isChecked();
    m_updates->setEnabled(date);
    m_fixed->setEnabled(date);
    m_format->setEnabled(date && m_updates->isChecked());
    m_language->setEnabled(date && m_updates->isChecked());
    m_fixedText->setEnabled(date && m_fixed->isChecked());
    m_headerText->setEnabled(m_header->isChecked());
    m_footerText->setEnabled(m_footer->isChecked());
    m_preview->setShown((date ? bit(PlaceholderDate) : 0) | (m_number->isChecked() ? bit(PlaceholderSlideNumber) : 0)
        | (m_header->isChecked() ? bit(PlaceholderHeader) : 0) | (m_footer->isChecked() ? bit(PlaceholderFooter) : 0));
}

// With onlyTouched, a part is written if it differs from the remembered state and isn't half
// ticked, so slides keep their own values in the rest. Without it, every part of the tab is
// written, and half ticks and emptied lines are settled by what the first page said.
void KHeaderFooterPage::write(IHeaderFooter *settings, bool onlyTouched) const
{
    if (!settings)
        return;
    const auto writes = [=](const QCheckBox *check, bool isTouched) {
        return !onlyTouched || (isTouched && check->checkState() != Qt::PartiallyChecked);
    };
    const auto isOn = [](const QCheckBox *check, bool first) { return check->checkState() == Qt::PartiallyChecked ? first : check->isChecked(); };
    // An empty line may stand for texts that differ.
    const auto textOf = [](const QLineEdit *edit, const QVariant &read, const QString &first) {
        // The first page's text is used only if the line was empty when read and still is. If
        // pages say "A" and "B", the line is empty and "A" is written; if people cleared a line
        // that said "A", the empty text is.
        return (edit->text().isEmpty() && read.toString().isEmpty() ? first : edit->text()).trimmed();
    };
    if (writes(m_date, chosenDate() != m_dateRead)) {
        const bool date = isOn(m_date, m_first.date);
        settings->SetDateFlag(date);
        if (date && m_fixed->isChecked()) {
            settings->SetUserDate(wstr(textOf(m_fixedText, m_dateRead.value(2), m_first.fixed)));
        } else if (date) {
            // The index in the box is the format number, as datesIn() lists the formats from 0
            // upwards.
            settings->SetFormatId(m_format->currentIndex());
            settings->SetDateLanguage(m_language->currentData().toInt());
            // Choosing a date that updates means the fixed text is no longer wanted, so it won't
            // be offered again.
            s_taken.remove(nameOf(m_fixedText));
        } else if (!onlyTouched && chosenDate() != m_dateRead && !settings->GetTodayDateFlag()) {
            // Fixed words are taken only when writing to all, and only if people changed the date
            // part; a date that updates has no words to keep.
            takeAway(settings, &IHeaderFooter::SetUserDate, m_fixedText);
        }
    }
    if (writes(m_number, m_number->checkState() != m_numberRead))
        settings->SetSlideNumberFlag(isOn(m_number, m_first.number));
    if (writes(m_footer, chosenFooter() != m_footerRead)) {
        const bool footer = isOn(m_footer, m_first.footer);
        // Set before the text, which follows only if the footer is on. Switching it off for single
        // pages leaves their text in place.
        settings->SetFooterFlag(footer);
        if (footer)
            m_footerText->write(settings, &IHeaderFooter::SetFooter, textOf(m_footerText, m_footerRead.value(1), m_first.footerText));
        else if (!onlyTouched && chosenFooter() != m_footerRead)
            takeAway(settings, &IHeaderFooter::SetFooter, m_footerText);
    }
    // Tabs without a header end here, so the header settings of slides aren't touched.
    if (m_header->isHidden() || !writes(m_header, chosenHeader() != m_headerRead))
        return;
    settings->SetHeaderFlag(m_header->isChecked());
    if (m_header->isChecked())
        m_headerText->write(settings, &IHeaderFooter::SetHeader, m_headerText->text().trimmed());
    else if (chosenHeader() != m_headerRead)
        takeAway(settings, &IHeaderFooter::SetHeader, m_headerText);
}

// True if numbers were just switched on, or were on already and nothing else was changed. With
// numbers on from the start, editing only the footer gives false, whereas Apply to All without any
// change gives true.
bool KHeaderFooterPage::alignsNumbers() const
{
    const bool isOtherTouched = chosenDate() != m_dateRead || chosenFooter() != m_footerRead || chosenHeader() != m_headerRead;
    return m_number->checkState() == Qt::Checked && (m_numberRead != Qt::Checked || !isOtherTouched);
}

/// "2, 5-7" for slides, names for masters and layouts.
static QString namesOf(const std::vector<ISlideBase *> &pages)
{
    QStringList names;
    // For 2, 5, 6 and 7 the list grows to "2", then "2, 5", and its last entry becomes "5-6" and
    // "5-7". first holds the start of the current run, last the number before.
    int first = 0, last = -1;
    for (ISlideBase *page : pages) {
        if (page->getCategory() != CategorySlide) {
            const WCHAR *name = nullptr;
            page->getName(&name);
            names.append(page->getCategory() == CategoryNotesMaster       ? KHeaderFooterPage::tr("Notes Master")
                    : page->getCategory() == CategoryHandoutMaster ? KHeaderFooterPage::tr("Handout Master")
                                                                   : nameList({ toQString(name) }));
            continue;
        }
        int number = 0, index = 0;
        page->getPresentation()->pageSetup()->getFirstSlideNumber(&number);
        page->getIndex(&index);
        number += index;
        // The empty list is tested too, because a first slide numbered 0 would equal last + 1 at
        // the start and there would be no entry to extend.
        if (number != last + 1 || names.isEmpty())
            names.append(QString::number(first = number));
        else
            names.last() = QStringLiteral("%1-%2").arg(first).arg(number);
        last = number;
    }
    return names.join(QStringLiteral(", "));
}

// Gives one line for each part that lacks a place somewhere, such as "Footer: 2, 5-7", and nothing
// if all have one. The pages must not be null.
QStringList KHeaderFooterPage::withoutPlace(const std::vector<ISlideBase *> &pages) const
{
    QStringList lines;
    const std::pair<QCheckBox *, PlaceholderType> kinds[] = { { m_date, PlaceholderDate }, { m_header, PlaceholderHeader },
        { m_number, PlaceholderSlideNumber }, { m_footer, PlaceholderFooter } };
    for (const auto &[check, type] : kinds) {
        std::vector<ISlideBase *> lacking;
        for (ISlideBase *page : pages) {
            // A half tick doesn't count, as it switches nothing on for pages that didn't show the
            // part.
            if (check->checkState() == Qt::Checked && !GetPlaceholderShape(page, type))
                lacking.push_back(page);
        }
        if (!lacking.empty())
            lines.append(QStringLiteral("%1: %2").arg(withoutAccessKey(check->text()), namesOf(lacking)));
    }
    return lines;
}
