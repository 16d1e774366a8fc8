/*
 * Deletes the text of speaker notes, for one slide or for the whole presentation. The mode decides
 * which slides are gathered; the enabled state and the deletion both work on that same list.
 * Deleting runs as one named change, after a question if it concerns all slides, and then the
 * views are told to refresh.
 */
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/runtime/texts.h"
#include "core/text/text_stream_face.h"
#include "vyn/application/application.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/text/find_text.h"

namespace {

const NamedText kAll { "Delete All Notes" };
const NamedText kOne { "Delete Note In Current Slide" };

bool hasNotes(ISlide *slide)
{
    AbstractTextStream *notes = notesText(slide);
    // Empty notes still hold one closing character, so only a length above 1 means that something
    // is written.
    return notes && notes->GetLength() > 1;
}

/// Mode 1: the notes of all slides, else those of the slide that is shown.
class KDeleteNoteCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(int mode MEMBER m_mode)
public:
    using KTriggerCommand::KTriggerCommand;
    void copyProperties(KCommand *target) override
    {
        KTriggerCommand::copyProperties(target);
        // The mode is a member of this class, so the base doesn't copy it. Without this line a
        // copy would fall back to mode 0 and delete only one note.
        target->setProperty("mode", m_mode);
    }
    void update() override
    {
        const std::vector<ISlide *> all = slides();
        setEnabled(selection::mayChange() && std::any_of(all.begin(), all.end(), hasNotes));
    }
    void onTriggered() override
    {
        if (!selection::presentation())
            return;
        const QString question = tr("Do you want to delete all the notes in this presentation?");
        if (m_mode == 1 && zMessageBox(nullptr, question, {}, BoxYesNo | BoxQuestion) != AnswerYes)
            return;
        remove();
        // A pane whose text has the caret paints only what is typed.
        KVApplication::getInstance()->firePresentationsChanged();
    }

private:
    void remove() const
    {
        // All slides are handled inside a single change, under a name that fits the mode.
        selection::change(m_mode == 1 ? kAll : kOne, [this] {
            for (ISlide *slide : slides()) {
                if (AbstractTextStream *notes = hasNotes(slide) ? notesText(slide) : nullptr)
                    replaceText({ notes->GetTextFrame(), { 0, notes->GetLength() - 1 } }, {});
            }
            return S_OK;
        });
    }
    std::vector<ISlide *> slides() const
    {
        std::vector<ISlide *> found;
        IPresentation *presentation = selection::presentation();
        const auto shown = selection::slide();
        // A shown notes page stands for the slide it belongs to. If neither a notes page nor a
        // slide is shown, the list stays empty and the command is disabled.
        if (auto *notes = dynamic_cast<INotesPage *>(shown.get()); m_mode != 1 && notes)
            found.push_back(notes->slide());
        else if (auto *slide = dynamic_cast<ISlide *>(shown.get()); m_mode != 1 && slide)
            found.push_back(slide);
        // Runs until item gives null, so no count is needed. In mode 1 what is shown plays no
        // part.
        for (int i = 0; m_mode == 1 && presentation && presentation->slides()->item(i); ++i)
            found.push_back(presentation->slides()->item(i));
        return found;
    }
    int m_mode = 0;
};
const KCommandRegistration<KDeleteNoteCommand, KxMainWindow> s_command(u"KDeleteNoteCommand");

}

#include "delete_notes.moc"
