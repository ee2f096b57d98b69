/*
 * Asks the plugins for a key store, a microphone and a desktop on a Linux system set up to have
 * none of them, and checks which calls still work and which answer `notAvailable`.
 */
#include "tests/host/plugins_test.h"

TEST_F(PluginsTest, KeepsSecretsInMemoryWithoutAKeyStore) {
    EXPECT_EQ(ask(keyStoreChannel, "read", {{"key", "tolvi_session"}}), nullptr);
    // Listening starts before the first write, so `told` shows that one write and one delete bring
    // a single event.
    listenTo(keyStoreEventsChannel);
    EXPECT_EQ(ask(keyStoreChannel, "write", {{"key", "tolvi_session"}, {"value", "secret"}}), nullptr);
    EXPECT_EQ(ask(keyStoreChannel, "read", {{"key", "tolvi_session"}}), "secret");
    ask(keyStoreChannel, "delete", {{"key", "tolvi_session"}});
    EXPECT_EQ(ask(keyStoreChannel, "read", {{"key", "tolvi_session"}}), nullptr);
    EXPECT_THAT(told, testing::ElementsAre("keptForThisRunOnly"));
}

TEST_F(PluginsTest, SaysWhenThereIsNoMicrophoneNorADesktopForNotifications) {
    qputenv("PULSE_SERVER", "/nonexistent");
    const Json recording{{"recorder", "composer"}, {"sampleRate", 16'000}, {"channels", 1}};
    EXPECT_EQ(ask(recordingChannel, "start", recording), notAvailable);
    EXPECT_EQ(ask(notificationsChannel, "schedule"), notAvailable);
}
