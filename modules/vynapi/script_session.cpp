/*
 * Keeps the work of scripts apart from that of people in the same program: it silences alerts,
 * tells lent presentations from those that scripts opened, and settles open steps, file work,
 * closed frames and edit locks. A Loan is made before a member is called; isOver() then says
 * whether the call is to be left out, and begin() takes what an opening call returned. The lists
 * of presentations are shared by all loans, so that a later Close finds what an earlier Open
 * noted.
 */
#include "modules/vynapi/script_session.h"

#include "core/app/window/main_window.h"
#include "core/base/ptr.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/shell/application/edit_locker.h"
#include "vyn/shell/application/qt_application.h"

#include <QMdiSubWindow>

#include <algorithm>
#include <cstring>
#include <memory>

namespace script {

int QuietProgram::s_alive = 0;

QuietProgram::QuietProgram()
{
    ++s_alive;
    KVApplication *application = KVApplication::getInstance();
    // With two of these nested, the inner one reads NoAlerts as the former state and puts that
    // back. People's own setting returns with the outer one, so they must end in reverse order.
    application->get_StateWord(&m_alerts);
    application->put_StateWord(KVApplication::NoAlerts);
}

QuietProgram::~QuietProgram()
{
    --s_alive;
    KVApplication::getInstance()->put_StateWord(m_alerts);
}

static std::vector<KVPresentation *> openOnes()
{
    std::vector<KVPresentation *> all;
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; presentations && i < presentations->GetCount(); ++i)
        all.push_back(presentations->presentationAt(i));
    return all;
}

/// A presentation until it is closed. A later one may get the same address.
struct Known {
    explicit Known(KVPresentation *presentation)
        : presentation(presentation)
        , life(presentation->coreDocument()->documentLayer()->life())
    {
    }
    bool operator==(const KVPresentation *other) const { return presentation == other && !life.expired(); }

    KVPresentation *presentation;
    std::weak_ptr<const void> life;
};
/// Lent presentations, once for each time; and those that scripts opened themselves.
static std::vector<Known> s_lent, s_opened;

Loan::Loan(IUnknown *object, const char *member, const VARIANT *value)
    : m_opens(!std::strcmp(member, "Open") && zbase::queryInterface<vynoldapi::Presentations>(object))
{
    // Saved matters only when it is set to true, which would keep people from being asked; setting
    // it to false goes through as usual.
    const bool closes = !std::strcmp(member, "Close"), callsSaved = value && !std::strcmp(member, "Saved") && VariantArg(*value).toLong();
    if (!m_opens && !closes && !callsSaved)
        return;
    // Taken before the call, because afterwards begin() couldn't tell a presentation that was
    // already open from a new one.
    m_before = openOnes();
    for (auto *list : { &s_lent, &s_opened }) {
        const auto isClosed = [this](const Known &one) { return one.life.expired() || !std::count(m_before.begin(), m_before.end(), one.presentation); };
        list->erase(std::remove_if(list->begin(), list->end(), isClosed), list->end());
    }
    const auto presentation = m_opens ? nullptr : zbase::queryInterface<vynoldapi::_Presentation>(object);
    // An opening, or an object that is no presentation, gives null here and matches no entry. Two
    // openings of a lent presentation make two entries, and a Close takes away one of them.
    const auto loan = std::find(s_lent.begin(), s_lent.end(), dynamic_cast<KVPresentation *>(presentation.get()));
    m_isOver = presentation && loan != s_lent.end();
    if (m_isOver && closes)
        s_lent.erase(loan);
}

void Loan::begin(IUnknown *opened) const
{
    const auto face = m_opens ? zbase::queryInterface<vynoldapi::_Presentation>(opened) : nullptr;
    auto *presentation = dynamic_cast<KVPresentation *>(face.get());
    // What scripts opened themselves isn't noted as lent when they open it again: it is in
    // m_before by then, but also in s_opened, so their Close really closes it.
    if (presentation && presentation->coreDocument() && !std::count(s_opened.begin(), s_opened.end(), presentation))
        (std::count(m_before.begin(), m_before.end(), presentation) ? s_lent : s_opened).emplace_back(presentation);
}

void commitOpenSteps()
{
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; presentations && i < presentations->GetCount(); ++i)
        presentations->presentationAt(i)->commitScriptTransactions();
}

void waitForFiles()
{
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    // Openings come first, so that the loop below goes through the list as it is after them.
    if (presentations)
        presentations->waitForOpenings();
    for (uint32_t i = 0; presentations && i < presentations->GetCount(); ++i)
        presentations->presentationAt(i)->saving().wait();
}

void removeClosedFrames()
{
    if (!KxVynApplication::instance())
        return;
    for (KMainWindow *window : KApplication::instance()->getMainWindows()) {
        // Only a posted deletion is delivered: frames that wait for none stay, and other events
        // keep their place in the queue.
        for (QMdiSubWindow *frame : window->findChildren<QMdiSubWindow *>())
            QCoreApplication::sendPostedEvents(frame, QEvent::DeferredDelete);
    }
}

void keepPeopleOut()
{
    KxVynApplication *shell = KxVynApplication::instance();
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; shell && presentations && i < presentations->GetCount(); ++i) {
        KVPresentation *presentation = presentations->presentationAt(i);
        // Locks follow the state at the moment of the call, so this has to be called again after a
        // step has ended to let people back in.
        if (presentation->isInScriptTransaction())
            shell->editLocker().lockDocument(presentation, KxVynEditLocker::Usual, true);
        else
            shell->editLocker().unlockDocument(presentation);
    }
}

}
