/*
 * Turns class ids into text and back, and finds a class by its id, its ProgID or a file extension.
 * One table for the whole process starts with the built-in rows, and more can be added at run
 * time. Each search goes from the newest row to the oldest under a lock, so a later row hides an
 * earlier one. The two functions at the end put these searches behind the calls that COM code
 * expects.
 */
#include "core/base/class_table.h"
#include "core/base/memory.h"
#include "core/base/ptr.h"
#include "core/base/storage.h"

#include <QFileInfo>
#include <QMutex>
#include <QUuid>

#include <deque>

QString guidToText(const GUID &id)
{
    return QUuid(id.Data1, id.Data2, id.Data3, id.Data4[0], id.Data4[1], id.Data4[2], id.Data4[3], id.Data4[4],
        id.Data4[5], id.Data4[6], id.Data4[7])
        .toString()
        .toUpper();
}

static GUID fromUuid(const QUuid &uuid)
{
    GUID id { uuid.data1, uuid.data2, uuid.data3, {} };
    std::copy(std::begin(uuid.data4), std::end(uuid.data4), id.Data4);
    return id;
}

// QUuid is null for bad text and for the id of zeros alike, so the digits are counted too: 32
// zeros are a valid id. On failure *id keeps its value.
bool guidFromText(const QString &text, GUID *id)
{
    const QUuid uuid(text.trimmed());
    const QString digits = QString(text).remove(QLatin1Char('{')).remove(QLatin1Char('}')).remove(QLatin1Char('-'));
    const bool zero = digits.size() == 32 && digits.count(QLatin1Char('0')) == 32;
    if (uuid.isNull() && !zero)
        return false;
    *id = fromUuid(uuid);
    return true;
}

GUID newGuid()
{
    return fromUuid(QUuid::createUuid());
}

namespace zbase {

struct KClassTable::Data {
    QMutex mutex;
    std::deque<Row> rows; ///< rows never move: callers keep pointers

    // From the back, so the row added last wins. The pointer may outlive the lock because rows are
    // only appended. The test runs under the lock and must not use the table, or it waits for
    // itself.
    template <class Test>
    const Row *first(Test test)
    {
        QMutexLocker lock(&mutex);
        const auto found = std::find_if(rows.rbegin(), rows.rend(), test);
        return found == rows.rend() ? nullptr : &*found;
    }
};

// What documents embed most; objects of other classes keep their ids as they stand in the file.
static const struct {
    // 36 characters and the closing zero: an id of another length doesn't compile.
    const char (&id)[37];
    const char *progId, *plainProgId, *userType, *extensions;
} kKnownClasses[] = {
    { "00020830-0000-0000-C000-000000000046", "Excel.Sheet.12", "Excel.Sheet", "Worksheet", ".xlsx" },
    { "00020832-0000-0000-C000-000000000046", "Excel.SheetMacroEnabled.12", "Excel.SheetMacroEnabled", "Worksheet with macros", ".xlsm" },
    { "00020833-0000-0000-C000-000000000046", "Excel.SheetBinaryMacroEnabled.12", "Excel.SheetBinaryMacroEnabled", "Binary worksheet", ".xlsb" },
    { "00020820-0000-0000-C000-000000000046", "Excel.Sheet.8", "Excel.Sheet", "Worksheet", ".xls" },
    { "00020821-0000-0000-C000-000000000046", "Excel.Chart.8", "Excel.Chart", "Chart", "" },
    { "F4754C9B-64F5-4B40-8AF4-679732AC0607", "Word.Document.12", "Word.Document", "Document", ".docx" },
    { "18A06B6B-2F3F-4E2B-A611-52BE631B2D22", "Word.DocumentMacroEnabled.12", "Word.DocumentMacroEnabled", "Document with macros", ".docm" },
    { "00020906-0000-0000-C000-000000000046", "Word.Document.8", "Word.Document", "Document", ".doc" },
    { "CF4F55F4-8F87-4D47-80BB-5808164BB3F8", "PowerPoint.Show.12", "PowerPoint.Show", "Presentation", ".pptx" },
    { "64818D10-4F9B-11CF-86EA-00AA00B929E8", "PowerPoint.Show.8", "PowerPoint.Show", "Presentation", ".ppt" },
    { "048EB43E-2059-422F-95E0-557DA96038AF", "PowerPoint.Slide.12", "PowerPoint.Slide", "Slide", ".sldx" },
    { "3C18EAE4-BC25-4134-B7DF-1ECA1337DDDC", "PowerPoint.SlideMacroEnabled.12", "PowerPoint.SlideMacroEnabled", "Slide with macros", ".sldm" },
    { "64818D11-4F9B-11CF-86EA-00AA00B929E8", "PowerPoint.Slide.8", "PowerPoint.Slide", "Slide", "" },
    { "0002CE02-0000-0000-C000-000000000046", "Equation.3", "Equation", "Equation", "" },
    // Controls.
    { "D7053240-CE69-11CD-A777-00DD01143C57", "Forms.CommandButton.1", "Forms.CommandButton", "Command button", "" },
    { "978C9E23-D4B0-11CE-BF2D-00AA003F40D0", "Forms.Label.1", "Forms.Label", "Label", "" },
    { "8BD21D10-EC42-11CE-9E0D-00AA006002F3", "Forms.TextBox.1", "Forms.TextBox", "Text box", "" },
    { "8BD21D20-EC42-11CE-9E0D-00AA006002F3", "Forms.ListBox.1", "Forms.ListBox", "List box", "" },
    { "8BD21D30-EC42-11CE-9E0D-00AA006002F3", "Forms.ComboBox.1", "Forms.ComboBox", "Combo box", "" },
    { "8BD21D40-EC42-11CE-9E0D-00AA006002F3", "Forms.CheckBox.1", "Forms.CheckBox", "Check box", "" },
    { "8BD21D50-EC42-11CE-9E0D-00AA006002F3", "Forms.OptionButton.1", "Forms.OptionButton", "Option button", "" },
    { "8BD21D60-EC42-11CE-9E0D-00AA006002F3", "Forms.ToggleButton.1", "Forms.ToggleButton", "Toggle button", "" },
    { "DFD181E0-5E2F-11CE-A449-00AA004A803D", "Forms.ScrollBar.1", "Forms.ScrollBar", "Scroll bar", "" },
    { "79176FB0-B7F2-11CE-97EF-00AA006D2776", "Forms.SpinButton.1", "Forms.SpinButton", "Spin button", "" },
    { "4C599241-6926-101B-9992-00000B65C6F9", "Forms.Image.1", "Forms.Image", "Image", "" },
    { "0003000C-0000-0000-C000-000000000046", "Package", "Package", "Packaged file", "" },
};

// Never deleted, so that rows stay valid even while static objects are destroyed at exit.
KClassTable &KClassTable::instance()
{
    static auto *table = new KClassTable;
    return *table;
}

KClassTable::KClassTable()
    : d(new Data)
{
    // The first row of a version-independent name must win, so it goes in last.
    for (auto known = std::rbegin(kKnownClasses); known != std::rend(kKnownClasses); ++known) {
        // "Excel.Sheet" belongs to two rows. Added in reverse, the one of "Excel.Sheet.12" comes
        // later than that of "Excel.Sheet.8" and is met first.
        add({ ::guidFromText(known->id), QLatin1String(known->progId), QLatin1String(known->plainProgId),
            QLatin1String(known->userType), QLatin1String(known->extensions), nullptr });
    }
}

// The old row stays behind the new one: pointers to it remain valid, though searches by this id no
// longer reach it.
void KClassTable::add(const Row &row)
{
    QMutexLocker lock(&d->mutex);
    d->rows.push_back(row);
}

const KClassTable::Row *KClassTable::find(const CLSID &id) const
{
    return d->first([&](const Row &row) { return row.id == id; });
}

// Full names are tried on all rows before plain ones: "excel.sheet.8" gets its own row, while
// "Excel.Sheet" finds no full name and falls to the newest row with that plain one.
const KClassTable::Row *KClassTable::findProgId(const QString &progId) const
{
    const Row *exact = d->first([&](const Row &row) { return !row.progId.compare(progId, Qt::CaseInsensitive); });
    return exact ? exact : d->first([&](const Row &row) { return !row.plainProgId.compare(progId, Qt::CaseInsensitive); });
}

const KClassTable::Row *KClassTable::findExtension(const QString &extension) const
{
    if (extension.isEmpty())
        return nullptr;
    return d->first([&](const Row &row) {
        // Whole entries are compared, points included: ".xls" doesn't find ".xlsx", and "xls"
        // finds neither.
        return row.extensions.split(QLatin1Char(' '), Qt::SkipEmptyParts).contains(extension, Qt::CaseInsensitive);
    });
}

}

using zbase::KClassTable;

// An unknown name sets the id to zeros besides the error, so the caller never sees an old value.
HRESULT CLSIDFromProgID(const OLECHAR *progId, CLSID *id)
{
    if (!progId || !id)
        return E_INVALIDARG;
    const auto *row = KClassTable::instance().findProgId(toQString(progId));
    *id = row ? row->id : CLSID {};
    return row ? S_OK : CO_E_CLASSSTRING;
}

HRESULT CLSIDFromString(const OLECHAR *text, CLSID *id)
{
    if (!id)
        return E_INVALIDARG;
    *id = {};
    // No text means the id of zeros, and that is no error.
    if (!text)
        return S_OK;
    // Text that is no id is tried as a ProgID, whose error then stands for both.
    return guidFromText(toQString(text), id) ? S_OK : CLSIDFromProgID(text, id);
}
