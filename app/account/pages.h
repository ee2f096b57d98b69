#pragma once

#include "app/records/account.h"
#include "engine/views/view.h"

// The pages where one signs in, and those of the account and its team.

// "/bienvenue": the choice between signing in and opening an account.
struct WelcomeScreen {
    View build(Context& context) const;
};

// The first page without a session: a wide window shows a code for the phone first, and asks for the number and the
// secret code on request.
struct SignInScreen {
    class State;
    static OpenedPart open();
};

// "/inscription": an account, its shop and its stock, opened at once.
struct RegistrationScreen {
    class State;
    static OpenedPart open();
};

// The terms of use, for everybody to read.
struct TermsScreen {
    View build(Context& context) const;
};

// For those who work in several shops: which one it is now.
struct SpaceChoiceScreen {
    class State;
    static OpenedPart open();
};

// "/compte": who the user is, and what they can change.
struct AccountScreen {
    View build(Context& context) const;
};

// "/equipe": who works in the shop, and what they may open.
struct TeamScreen {
    class State;
    static OpenedPart open();
};

// "/equipe/activite": what everybody did in the shop, day by day.
struct ActivityScreen {
    class State;
    static OpenedPart open();
};

// "/parrainage": the user's code, and who signed up with it.
struct ReferralScreen {
    class State;
    static OpenedPart open();
};

// "/compte/modifier": the user's card, as other sellers see it.
struct ProfileEditScreen {
    class State;
    static OpenedPart open();
};

// The same within the account's page. A narrow window shows something else there, until something is begun.
struct ProfileCard {
    View insteadWhenNarrow;
    class State;
    static OpenedPart open();
};

// Signs in the computer whose code the phone's camera reads. It is offered only where the platform has a camera.
Task<void> openComputerSignIn(Context from);

// Tells what is lost, asks for a proof that it is the user, and deletes the account.
Task<void> openAccountDeletion(Context from);

// Adding somebody to the team, or changing what a member may open. A new account's secret code stays in sight until the
// user has noted it.
Task<void> addMemberTo(Context from, Team team);
Task<void> editMemberOf(Context from, Team team, TeamMember member);
