#pragma once

#include "app/kit/form.h"
#include "app/shop/services/phone_contacts.h"

// Names and numbers from the phone's address book. Where there is none, nothing offers it.

// Gives the contacts that the user ticks, in that order, and none when they leave.
Task<std::vector<PhoneContact>> pickPhoneContacts(Context from);

// The button stands at the head of a form for a new record. One contact fills in the form, several are recorded one
// after the other.
View contactsButton(const Context& form, std::function<void()> onTap);
void fillIn(const Context& form, const PhoneContact& contact, const FormText& name, const FormText& phone);

// Goes on after a refusal, and fails with all of them in the end.
Task<void> recordContacts(std::vector<PhoneContact> contacts, std::function<Task<void>(PhoneContact contact)> record);
