#pragma once
// Texts and their formats as binary presentations store them.
#include "modules/pptwriter/content_tree.h"
#include "modules/pptwriter/record_writer.h"

namespace ppt {

/// The formats of all kinds of text, for a master; the document has only those of free texts.
enum class StylesOf { Master, Document };
void writeTextStyles(RecordWriter &out, const ContentNode &styles, StylesOf owner);

/// Which of the eight colours of the page it is; -1 for a colour of its own. value: as ColorConverter packs it.
int schemeSlot(int value);
/// The same as old files have it in texts.
uint32_t textColor(int value);

/// What a click or the pointer does, for a shape or for a piece of its text.
class ActionRecords {
public:
    virtual ~ActionRecords() = default;
    /// True when there was something to write.
    virtual bool write(RecordWriter &out, const ContentNode &action, bool onHover) = 0;
};

struct TextRecords {
    RecordWriter text;
    QByteArray numberings; ///< what later versions added; empty without any
};
TextRecords textRecords(const ContentNode &text, ActionRecords &actions);

}
