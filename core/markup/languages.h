#pragma once
#include <QString>

/// Texts store their language as the system number (0x0409), files as a tag ("en-US").
/// Tags without a number get one that is good for this run of the program.
namespace dml {

int languageNumber(const QString &tag);
/// Empty for a number without a tag.
QString languageTag(int number);

}
