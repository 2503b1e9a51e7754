#pragma once

// Why a server could not be reached or its answer not be used, as the player's events have it in their second
// value. Numbers below 600 are the status of the answer.
enum HttpErrorDetail {
    ConnectFailed = 600, // and the system's error number
    ConnectTimedOut = 905,
    SendFailed = 1000,
    ReceiveFailed = 1300,
    AnswerTimedOut = 1556,
    BadAnswer = 1557,
    BadContentLength = 1558,
    NotSecure = 1560,         // the server doesn't prove that it is the one asked for
    HostErrorOfSystem = 2000, // and the number that the system gives when it looks for the host
    HostNotNumeric = 2016,
};
