#pragma once

#include "engine/tasks.h"

// Links that open in other programs: a web page, a call, a chat. Each tells whether it did.

Task<bool> openExternalUrl(QString address);
Task<bool> callPhoneNumber(QString phone);
Task<bool> openWhatsAppChat(QString phone, QString message = {});
Task<bool> shareText(QString text);  // with whom, the user chooses: true also when they choose nobody

// Files go among the downloads: false when nothing shows them there. Fails with ChannelFailure.
Task<bool> shareFile(QString name, QByteArray content);
