// What clicks on shapes and words do, and what scripts and add-ins remember.
#include "vyn/io/compare/comparers.h"

#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"

template <> CmpRows<IKHyperlink> cmpRows()
{
    static constexpr CmpRow<IKHyperlink> rows[] = {
        { "address", asText<&IKHyperlink::GetAddress> },
        { "subAddress", asText<&IKHyperlink::GetSubAddress> },
        { "screenTip", asText<&IKHyperlink::GetScreenTip> },
    };
    return rows;
}

// The hyperlink row goes one level deeper: where both settings have a link, it is compared by the
// hyperlink table above. The third string of a row is the name told when only one side has the
// member.
template <> CmpRows<IKActionSettingImpl> cmpRows()
{
    using Action = IKActionSettingImpl;
    static constexpr CmpRow<Action> rows[] = {
        { "action", asInt<&Action::GetAction> },
        { "verb", asText<&Action::GetActionVerb> },
        { "run", asText<&Action::GetRun> },
        { "slideShowName", asText<&Action::GetSlideShowName> },
        { "showAndReturn", asInt<&Action::GetShowAndReturn> },
        { "animateAction", asInt<&Action::GetAnimateAction> },
        { "stopSound", asInt<&Action::GetStopSound> },
        { "hyperlink", asPart<&Action::GetHyperlink>, "hasHyperlink" },
    };
    return rows;
}

// Either argument may be null, and a null one counts as an object without settings. The result has
// at most two children, one for the click and one for the hover, and stays empty when neither
// differs.
KCmpDiffNode compareActions(IUnknown *first, IUnknown *second, const QString &name)
{
    const auto one = first ? zbase::queryInterface<IKActionSettingsImpl>(first) : nullptr, other = second ? zbase::queryInterface<IKActionSettingsImpl>(second) : nullptr;
    KCmpDiffNode node(name);
    // For each kind there are two names: the first for a comparison of contents, the second for a
    // comparison of mere presence.
    constexpr struct {
        int kind;
        const char *name, *missing;
    } kinds[] = { { IKActionSettingsImpl::MouseClick, "click", "hasClick" }, { IKActionSettingsImpl::MouseOver, "hover", "hasHover" } };
    for (const auto &kind : kinds) {
        // Empty settings are none.
        const auto actionOf = [&kind](IKActionSettingsImpl *settings) {
            zbase::tv_stdptr<IKActionSettingImpl> action;
            if (settings)
                settings->GetItem(kind.kind, action.put());
            // An action number of 0 or less gives null, so a side with such a setting equals a
            // side with no settings at all. Without this, an unused setting would be told as a
            // difference.
            return action && action->GetAction() > 0 ? action : zbase::tv_stdptr<IKActionSettingImpl>();
        };
        const auto a = actionOf(one.get()), b = actionOf(other.get());
        // Contents are compared only when both sides have a real action. Otherwise presence alone
        // is told, and two absent actions add nothing.
        if (a && b)
            node.addIfDiffers(cmp::compareObjects(a.get(), b.get(), QLatin1String(kind.name)));
        else
            node.addIfDiffers(compareBool(a.get(), b.get(), QLatin1String(kind.missing)));
    }
    return node;
}

// Tags are compared as one text, so a single changed tag is told with the whole list of both
// sides. Null tags give the same empty text as a list without entries.
KCmpDiffNode compareTags(const IKTags *first, const IKTags *second, const QString &name)
{
    const auto textOf = [](const IKTags *tags) {
        QStringList all;
        for (int i = 0; tags && i < tags->count(); ++i)
            all += tags->nameAt(i) + QLatin1Char('=') + tags->valueAt(i);
        // Sorting takes the order of the tags out of the comparison: B=2 then A=1 and A=1 then B=2
        // both become "A=1, B=2".
        all.sort();
        return all.join(QLatin1String(", "));
    };
    return compareWString(textOf(first), textOf(second), name);
}
