#pragma once
// What people format, for commands and panes.
#include "core/api/enums.h"
#include "core/app/taskpane/format_types.h"
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/drawing/format_item.h"

#include <QObject>

class QString;
struct IExtraColors;
struct IKApplication;

/// What people format with panes, galleries and dialogs, by page of the formatting pane. Programs know more than shapes
/// and texts.
class KxFormatGetter {
public:
    /// Null: the running one, whichever that is.
    explicit KxFormatGetter(IKApplication *application)
        : m_application(application)
    {
    }
    virtual ~KxFormatGetter() = default;
    KxFormatGetter(const KxFormatGetter &) = delete;
    KxFormatGetter &operator=(const KxFormatGetter &) = delete;
    /// That of the main window that people work in.
    static KxFormatGetter &active();

    /// Null when there is nothing to format. forChange: with the texts that shapes could have, too.
    virtual FormatTargetPtr target(FormatOptionType option, bool forChange = false);
    /// One undo step; within an open one it only gives that its name. Edits and answers like changeAll.
    bool change(FormatOptionType option, const QString &step, FormatReach reach, const std::function<bool(FormatItem &)> &edit);

    // Colours beside those of the theme; null when the program keeps none.
    virtual IExtraColors *getPresentationExtraColors() { return nullptr; }
    virtual IExtraColors *getApplicationExtraColors() { return nullptr; }

protected:
    IKApplication *application() const;

private:
    IKApplication *const m_application;
};
