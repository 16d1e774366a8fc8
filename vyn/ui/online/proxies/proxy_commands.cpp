// Buttons of add-ons with a rule of their own. All are hidden where the add-on isn't installed.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/proxy_command.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"

namespace {

/// Slides are shown and may change.
bool isNewSlideGalleryUsable()
{
    return selection::presentation() && showsSlides() && selection::mayChange();
}

/// Its add-on wants to be there from the first presentation on.
class KVynSharePlayProxyCommand : public KProxyCommand, private KxDocumentsCoreNotify {
public:
    KVynSharePlayProxyCommand(QObject *host, QObject *parent)
        : KProxyCommand(host, parent)
        , KxDocumentsCoreNotify(KVApplication::getInstance() ? KVApplication::getInstance()->presentations() : nullptr, this)
    {
    }

private:
    bool addDocumentNotify(IKDocument *, zavNotify *) override
    {
        // Once there is a target, later presentations change nothing here. While there is none,
        // each new one tries again.
        if (!targetCommand() && isPluginConfiguredOrCanUse())
            load();
        return true;
    }
};

class KVynCommonProxyCommand : public KProxyCommand {
public:
    using KProxyCommand::KProxyCommand;
    void update() override
    {
        // The base class goes first, since its result for enabled would otherwise overwrite the
        // rule below. Without a presentation that result stands.
        KProxyCommand::update();
        if (selection::presentation())
            setEnabled((!targetCommand() || targetCommand()->isEnabled()) && selection::mayChange());
    }
};

class KxVynBeautifySingleSlideProxyCommand : public KProxyCommand {
public:
    using KProxyCommand::KProxyCommand;
    void update() override
    {
        KProxyCommand::update();
        // Replaces what the base class decided about enabled, but leaves its visibility alone.
        setEnabled(isNewSlideGalleryUsable());
    }
};

/// Only where administrators switch it on.
class KxVynChangeThemeProxyCommand : public KProxyCommand {
public:
    using KProxyCommand::KProxyCommand;
    void update() override
    {
        constexpr qint64 ChangeThemeEnable = 43100;
        KProxyCommand::update();
        // isVisible() is what the base class has just set, so the switch can hide the button but
        // can't show one whose add-on is absent.
        setVisible(isVisible() && KxApplication::instance()->getCordaleConfigValue(ChangeThemeEnable).toBool());
        setEnabled(isNewSlideGalleryUsable());
    }
};

/// A gallery of layouts, which the add-on makes when it is first opened.
class KxVynChangeLayoutCommandProxy : public KListCommand {
public:
    KxVynChangeLayoutCommandProxy(QObject *host, QObject *parent)
        : KListCommand(host, parent)
        , m_gallery(new KProxyCommand(host, this))
    {
        // The inner proxy finds its add-on and command through these properties, so they have to
        // be set before anyone updates or loads it.
        m_gallery->setProperty("plugin", "zaivyn");
        m_gallery->setProperty("target", "KxVynChangeLayoutWebGalleryCommand");
        m_gallery->setEntrance(QStringLiteral("popupMenu_Layout"));
    }
    void update() override
    {
        // Comes first, because visibility and target are read from the inner proxy right after.
        m_gallery->update();
        setVisible(m_gallery->isVisible());
        const bool needsNoSlide = entrance() == QLatin1String("quickLayoutBtn");
        // Once the real gallery is there, its state alone counts. Until then, with no slide
        // selected, the button is enabled in the entrance "quickLayoutBtn" and disabled in others.
        setEnabled(m_gallery->targetCommand() ? m_gallery->isEnabled() : isNewSlideGalleryUsable() && (needsNoSlide || !selection::slides().empty()));
    }
    void beforePopup() override
    {
        // A true result of load is taken as the promise that there is a target.
        if (m_gallery->load())
            m_gallery->targetCommand()->beforePopup();
    }
    // Null while the add-on has no such gallery.
    QWidget *createExtendedWidget(QWidget *parent) override { return m_gallery->createExtendedWidget(parent); }

private:
    KProxyCommand *const m_gallery;
};

// These objects register the classes by name before main runs, and KCommandFactory makes commands
// by these names. The second type is the kind of host: the first two take any QObject, the others
// need a main window.
const KCommandRegistration<KVynSharePlayProxyCommand, QObject> sharePlay(u"KVynSharePlayProxyCommand");
const KCommandRegistration<KVynCommonProxyCommand, QObject> common(u"KVynCommonProxyCommand");
const KCommandRegistration<KxVynBeautifySingleSlideProxyCommand, KxMainWindow> singleSlide(u"KxVynBeautifySingleSlideProxyCommand");
const KCommandRegistration<KxVynChangeThemeProxyCommand, KxMainWindow> theme(u"KxVynChangeThemeProxyCommand");
const KCommandRegistration<KxVynChangeLayoutCommandProxy, KxMainWindow> layout(u"KxVynChangeLayoutCommandProxy");

}
