/*
 * Gives the name of a placeholder type, in English or translated.
 */
#pragma once
#include "vyn/model/shapes/placeholder.h"

#include <QString>

QString placeholderEnglishName(PlaceholderType type);
QString placeholderTranslatedName(PlaceholderType type);
