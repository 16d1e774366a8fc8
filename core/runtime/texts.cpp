#include "core/runtime/texts.h"
#include "core/base/strings.h"
#include "core/runtime/dirs.h"

#include <QReadWriteLock>

#include <unordered_map>

namespace {

/// Texts that were handed out stay where they are, also when the language changes: callers keep the pointers.
struct Interned {
    QString text;
    QByteArray utf8;
};

struct Cache {
    QReadWriteLock lock;
    std::unordered_map<std::string, std::unique_ptr<Interned>> texts;
};

Cache &cache()
{
    static auto *all = new Cache;
    return *all;
}

const Interned &lookUp(const char *domain, const char *source, const char *key, int n)
{
    // Built without allocation in the common case would be faster still, but menus ask a few thousand texts at most.
    std::string id;
    id.reserve(96);
    id.append(domain ? domain : "").append(1, '\0').append(source ? source : "").append(1, '\0').append(key ? key : "");
    if (n >= 0)
        id.append(1, '\0').append(std::to_string(n));

    Cache &all = cache();
    {
        QReadLocker reading(&all.lock);
        const auto known = all.texts.find(id);
        if (known != all.texts.end())
            return *known->second;
    }
    auto fresh = std::make_unique<Interned>();
    fresh->text = QCoreApplication::translate(domain, source, key, n);
    fresh->utf8 = fresh->text.toUtf8();
    QWriteLocker writing(&all.lock);
    return *all.texts.emplace(std::move(id), std::move(fresh)).first->second;
}

}

const NamedText _zav_TxTransDesc_API = "call API";

namespace zrt {

const WCHAR *kCachedTr(const char *domain, const char *source, const char *key, int n)
{
    return wstr(lookUp(domain, source, key, n).text);
}

const char *kCachedTrUtf8(const char *domain, const char *source, const char *key, int n)
{
    return lookUp(domain, source, key, n).utf8.constData();
}

namespace l10n {

// Fonts that the package requires, so that the same text looks alike on every machine.
static const struct {
    const char *key;
    const char *text;
} kStrings[] = {
    { "DEFAULT_FONT", "Carlito" },
    { "DEFAULT_PYRELIUM_FONT", "Carlito" },
    { "EZU_EFFECT_CHANGEFONT_DEFAULTVALUE", "Carlito" },
};

QString getString(const QString &key, const QString &, const QString &)
{
    for (const auto &known : kStrings) {
        if (key == QLatin1String(known.key))
            return QLatin1String(known.text);
    }
    if (key == QLatin1String("DEFAULT_FAREAST_FONT")) {
        switch (i18n::displayLCID()) {
        case 0x0411: return QStringLiteral("Noto Sans CJK JP");
        case 0x0412: return QStringLiteral("Noto Sans CJK KR");
        case 0x0404: return QStringLiteral("Noto Sans CJK TC");
        case 0x0C04: return QStringLiteral("Noto Sans CJK HK");
        default: return QStringLiteral("Noto Sans CJK SC");
        }
    }
    return {};
}

}

}
