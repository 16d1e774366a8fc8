/*
 * Translates a reported call into text and bytes that outlive it. The runtime types of the
 * arguments drive everything: each one adds a code to the signature, and those with a known kind
 * also add a value to the block, under their position as name. Class and enum names come from
 * demangled type names.
 */
#include "vyn/api/framework/call_record_data.h"

#include "core/base/bin_writer.h"
#include "core/base/core_object.h"
#include "core/base/strings.h"

#include <cxxabi.h>

// The demangler allocates the name with malloc, hence the free. If it fails it returns null, and
// the result is an empty array.
static QByteArray nameOf(const std::type_info &type)
{
    int status = 0;
    char *name = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
    const QByteArray result(name);
    std::free(name);
    return result;
}

static QByteArray classOf(IKCoreObject *object)
{
    // The wrapper that counts references says nothing.
    const QByteArray whole = object ? nameOf(typeid(*object)) : QByteArray();
    // Takes the first template argument: "A<B, C>" gives "B, C>", then "B, C", then "B". Without a
    // '<' indexOf gives -1, so mid starts at 0 and the whole name stays.
    return whole.mid(whole.indexOf('<') + 1).split('>').first().split(',').first();
}

ApiCallRecordData callRecordOf(const zavMacroNotify &call)
{
    ApiCallRecordData record { classOf(call.sender), call.methodName, "l", {} };
    binary_rw::BinWriter writer;
    for (int i = 0; i < call.argumentCount(); ++i) {
        const zavMacroNotify::Argument argument = call.argument(i);
        const QByteArray name = QByteArray::number(i);
        const auto is = [&argument](const std::type_info &type) { return *argument.type == type; };
        if (is(typeid(int32_t)) || is(typeid(uint32_t))) {
            record.signature += 'i';
            writer.writeInt(name.constData(), *static_cast<const int32_t *>(argument.value));
        } else if (is(typeid(float))) {
            record.signature += 'f';
            writer.writeFloat(name.constData(), *static_cast<const float *>(argument.value));
        } else if (is(typeid(double))) {
            record.signature += 'd';
            // The block gets doubles as floats, so digits beyond float precision are lost.
            writer.writeFloat(name.constData(), float(*static_cast<const double *>(argument.value)));
        } else if (is(typeid(bool))) {
            record.signature += 'b';
            writer.writeBool(name.constData(), *static_cast<const bool *>(argument.value));
        } else if (is(typeid(BSTR))) {
            record.signature += "bs";
            writer.writeText(name.constData(), bstrToQString(*static_cast<const BSTR *>(argument.value)).toUtf8());
        } else if (const QByteArray choice = nameOf(*argument.type); choice.startsWith("oldapi::Zav") && !choice.endsWith('*')) {
            record.signature += "TTE_" + choice.mid(int(sizeof "oldapi::") - 1);
            writer.writeInt(name.constData(), *static_cast<const int32_t *>(argument.value));
        } else {
            // No value is written, so the names in the block can have a gap: with "vp" in the
            // middle of three, only 0 and 2 appear.
            record.signature += "vp";
        }
    }
    record.arguments = writer.takeBuffer();
    return record;
}
