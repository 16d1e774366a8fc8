/*
 * Declares the makers of the cloud, account and permission objects.
 */
#pragma once

struct IKCoreObject;

IKCoreObject *createCloudService(IKCoreObject *parent);
IKCoreObject *createAccount(IKCoreObject *parent);
IKCoreObject *createPermissionTemplate(IKCoreObject *parent);
