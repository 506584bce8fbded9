/** What is kept of users: their subscription, what they have learnt, and their badges. */

export enum UserSubscriptionType {
  Free = 0,
  Pro = 1,
  ProPlus = 2,
}

export enum UserBadgeStatus {
  UNGET = 0,
  UNLEARN = 1,
  LEARNED = 2,
}

/** Where the safety training of each kind of machine is kept and what it says when done. */
export const safeVideoKeysMap = {
  LASER: {
    status: 'learningStatus',
    finishKey: 'isFinish',
    timeKey: 'lastWatchTime',
    videoType: 'laser',
    learnedMessageKey: 'device.safety.login_learning_complete',
  },
  PRINT: {
    status: 'printerLearningStatus',
    finishKey: 'printIsFinish',
    timeKey: 'printerLastWatchTime',
    videoType: 'print',
    learnedMessageKey: 'v2_6.login_learning_print_complete',
  },
} as const;
