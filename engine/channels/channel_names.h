#pragma once

// The platform's channels: what it answers, and what it tells. Arguments stand in braces, the answer after the arrow; a
// call without one answers null. `bytes` are a QByteArray, put in and taken out like any value. What the platform lacks
// fails with `notAvailable`, what it could not do with `notPossible`.

// The main window. It stays hidden until the first frame, then shows once, maximised and active: `show` and `focus`
// before that change nothing.
//   prepare, waitUntilReady
//   setTitleBarStyle {titleBarStyle: "hidden" or "normal"}
//   isFullScreen -> bool             setFullScreen {isFullScreen}
//   isMaximised -> bool              maximise, unmaximise
//   isMinimised -> bool              minimise, restore
//   setMinimumSize {width, height}   in logical pixels
//   setTitle {title}
//   show, focus, close
//   startDragging                    with a button down: the window follows the pointer until it is let go
//   isSystemDark -> bool or null     null: the system has no such setting, or has not told it yet
inline constexpr auto windowChannel = "window";

// Widgets of these names (QObject::objectName) are such parts of the window's frame to the system, as far as it cares.
inline constexpr auto titleBarName = "titleBar", maximiseButtonName = "maximiseButton";

// Answered by the application.
//   stateChanged {isMaximised, isMinimised, isFullScreen, isActive}
//   systemThemeChanged {isDark}
//   closeAsked -> bool   false while the user is asked about it: the application then calls `close` itself
//   isHeld -> bool       something is unfinished, without asking anybody
inline constexpr auto windowEventsChannel = "window/events";

// Texts in the system's key store.
//   read {key} -> text or null
//   write {key, value}
//   delete {key}
inline constexpr auto keyStoreChannel = "key_store";

// Answered by the application.
//   keptForThisRunOnly   told once, when there is no key store: what is written is gone with the program
inline constexpr auto keyStoreEventsChannel = "key_store/events";

// The dialog that chooses files. `filters` is a list of {name, extensions: ["pdf", ...]}.
//   open {kind: "photos" or "documents", title, filters, several: bool} -> list of paths, empty when cancelled
inline constexpr auto filesChannel = "files";

// PDF documents.
//   print {name, document: bytes, folder} -> bool, false when cancelled
//       Where another program has to print it, that finds it in the folder.
//   draw {document: bytes, page, width} -> {pages, width, height, pixels: bytes}
//       One page, counted from 0, at that width in pixels; the pixels are those of QImage::Format_RGB32.
inline constexpr auto printingChannel = "printing";

// The microphone. A recorder bears a name of its caller's choice and lives from its start to `stop` or `cancel`. What
// it hears is held in memory: nothing of it lies on disk.
//   hasPermission -> bool
//   start {recorder, sampleRate, channels, bitRate}   fails with `notAvailable` when there is no microphone
//   pause {recorder}, resume {recorder}
//   stop {recorder} -> bytes   AAC-LC in an MPEG-4 file; 16-bit samples without a bit rate; null when nothing began
//   cancel {recorder}
inline constexpr auto recordingChannel = "recording";

// Answered by the application.
//   levelChanged {recorder, decibels}   of each tenth of a second, 0 for the loudest
//   paused {recorder}                   by itself, because the microphone was unplugged
inline constexpr auto recordingEventsChannel = "recording/events";

// Sound files, given as they are. A player bears a name of its caller's choice and lives from `open` to `close`.
//   open {player, file: bytes} -> the duration in milliseconds
//   play {player}, pause {player}       `play` fails with `notAvailable` when there is no loudspeaker
//   seek {player, position}             in milliseconds
//   setSpeed {player, speed}
//   close {player}
inline constexpr auto playingChannel = "playing";

// Answered by the application.
//   changed {player, isPlaying, isFinished, position}
inline constexpr auto playingEventsChannel = "playing/events";

// The screen that the window is on, in logical pixels.
//   current -> {width, height, scale}
inline constexpr auto screenChannel = "screen";

// Hands a text or files to other programs. What goes with files belongs on the clipboard.
//   share {text} -> bool, false when the user chose nothing
//   share {files: [{name, content: bytes}]} -> bool, false when they are saved among the downloads and nothing shows
//   them
inline constexpr auto sharingChannel = "sharing";

// Answered by the application.
//   received {files: list of paths}   photos that another program hands over
inline constexpr auto sharingEventsChannel = "sharing/events";

// Opens an address of the web, a telephone number or a mail in the program that handles it.
//   open {address} -> bool
inline constexpr auto linksChannel = "links";

// Notifications that the system shows at their time. Another one with the same id replaces the first. They belong
// to whoever is signed in: none is taken or shown before that is told, and those of others are gone then.
//   showFor {user, shops, clockDelay}   an id, or null when nobody is signed in; the shops whose notifications the user
//                                       may see, or null for all; by how many milliseconds the computer's clock is
//                                       behind, or null when that isn't known
//   schedule {id, time, title, text, location, shop, about}   `time` in UTC, as in 2025-03-01T09:00:00.000Z
//   cancel {id}
//   cancelAbout {about}                                       all that were scheduled with these words
inline constexpr auto notificationsChannel = "notifications";

// Answered by the application.
//   opened {location}   the user followed one that leads there
inline constexpr auto notificationsEventsChannel = "notifications/events";

// Installers of newer versions of the program, where it is installed by them. One that is downloaded waits for `start`.
//   platform -> text                  the name that the service knows them by
//   waiting -> list of versions       of those downloaded by earlier runs
//   forget {version}
//   fetch {version, address} -> bool  once it is there; false when it isn't the publisher's
//   start {version} -> bool           and the program ends; false, and nothing happens, while something is unfinished
//                                     in any of its windows; fails with one that isn't the publisher's
inline constexpr auto updatesChannel = "updates";

// --- What follows rests on services of a phone. No desktop answers it, and the application shows nothing that needs
// it. Where it is there, `isOffered` answers true.

// Push messages.
//   requestPermission -> bool
//   token -> text or null   where the service sends them
//   hasOpened -> bool       whether the program was started by opening one, told once
inline constexpr auto pushChannel = "push";

// Answered by the application.
//   tokenChanged {token}
//   received {title, text}   while the program is in front; without a title there is nothing to show
//   opened                   the user followed one
inline constexpr auto pushEventsChannel = "push/events";

// The identity that the user has with Apple.
//   identify -> {token, givenName, familyName}, null when cancelled; asks for the e-mail address and the name
inline constexpr auto appleIdentityChannel = "apple_identity";

// The address book.
//   requestAccess {writes: bool} -> bool
//   read -> list of {name, phones: [text]}
//   add {name, phone}
//   openSettings   where the user gives access
inline constexpr auto contactsChannel = "contacts";

// The camera at the back, which reads QR codes.
//   hasPermission -> bool
//   start, stop
inline constexpr auto cameraChannel = "camera";

// Answered by the application.
//   seen {width, height, pixels: bytes}   as in `draw` above
//   read {codes: [text]}                  once for each time they come into view
inline constexpr auto cameraEventsChannel = "camera/events";
