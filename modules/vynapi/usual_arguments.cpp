#include "modules/vynapi/usual_arguments.h"

#include "modules/vynapi/api_table.h"

#include <cmath>

namespace script {

static bool isCalled(const Member *member, const char *name)
{
    return qstrcmp(member->name, name) == 0;
}

/// Where we expect "yes" or "no", which may be 0, 1 and -1.
static bool isPlace(const VariantArg &value)
{
    return value.isNumber() && value.toDouble() != 0 && std::abs(value.toDouble()) != 1;
}

const Member *memberMeant(const Interface *face, const Member *called, std::vector<KVariant> *arguments)
{
    const size_t count = arguments->size();
    // (file, left, top, width, height)
    if (isCalled(called, "AddMediaObject") && count > 2 && count < 6) {
        const VariantArg left((*arguments)[1]), top((*arguments)[2]);
        const bool isCorner = left.isNumber() && top.isNumber() && left.toDouble() == 0 && top.toDouble() == 0; // no medium is neither linked nor kept
        return isPlace(left) || isPlace(top) || isCorner ? face->find(QStringLiteral("AddMediaObjectLinked"), Method) : called;
    }
    // (shape, effect, level, trigger, index)
    if (isCalled(called, "AddEffect") && count == 5 && VariantArg(arguments->back()).isNumber())
        arguments->insert(arguments->end() - 1, KVariant::missing());
    // (slide, whether its animations begin anew): they do.
    if (isCalled(called, "GotoSlide") && count == 2 && face->displayName() == QLatin1String("SlideShowView"))
        arguments->pop_back();
    return called;
}

}
