#pragma once

#include "app/network/services/conversations.h"

// Messages that aren't sent yet, or that failed. They stay until it is sent or given up, wherever the user goes; it is
// gone with its user.

struct UnsentMessage {
    quint64 id;  // in this run
    MessageEntry entry;
    enum class State { Reading, Waiting, Sending, Failed } state = State::Waiting;
    QString failure = {};
    bool mayHaveArrived = false;  // though it failed

    bool operator==(const UnsentMessage& other) const {
        return id == other.id && state == other.state && failure == other.failure;
    }
};

struct Unsent {
    QString draft;  // in the field
    std::vector<UnsentMessage> messages;

    bool isEmpty() const { return draft.trimmed().isEmpty() && messages.empty(); }
    const UnsentMessage* failed() const;
    bool operator==(const Unsent&) const = default;
};
using UnsentByConversation = std::map<qint64, Unsent>;
extern const Provider<UnsentByConversation> unsentProvider;
Unsent unsentIn(const UnsentByConversation& all, qint64 conversation);

void keepDraft(const Providers& providers, qint64 conversation, const QString& text);

// Messages of one conversation leave one after the other, as they were sent: a price never arrives before the photo it
// speaks of.
void sendInTurn(const Providers& providers, qint64 conversation, const QString& text);
// The file and what is said about it take their place at once, and leave when the file is read. If it can't be, the
// words are a draft again.
Task<void> sendOnceRead(Providers providers, qint64 conversation, QString text, FormPart file,
                        Task<std::optional<FormPart>> reading);
void sendAgain(const Providers& providers, qint64 conversation, quint64 message);  // which has failed
void removeUnsent(const Providers& providers, qint64 conversation, quint64 message);

// The line may lose the answer to a message that has arrived, or be late with it. The thread tells.
const MessageModel* arrivalOf(const Providers& providers, qint64 conversation, const UnsentMessage& message,
                              const Messages& thread);
void forgetArrived(const Providers& providers, qint64 conversation, const Messages& thread);

// The photos that were sent last, by message. They needn't be loaded again.
extern const Provider<std::map<qint64, QByteArray>> sentPhotosProvider;
