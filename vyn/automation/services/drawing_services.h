/*
 * Makes the script services for drawing pages and for design templates.
 */
#pragma once

struct IKCoreObject;

IKCoreObject *createDrawUtil(IKCoreObject *parent);
IKCoreObject *createDesignTemplatePool(IKCoreObject *parent);
