/*
 * Looks up the usage event for a step of the credits dialog and sends it, so each step needs its
 * entry here.
 */
import type { CreditsStep } from '@/project/credits/credits-dialog';
import {
  sensorConfirmCreditsBuyPop,
  sensorConfirmNotEnoughPop,
  sensorRetryCreditsBuyPop,
  sensorShowNotEnoughPop,
} from '../usage';

const EVENTS = {
  shown: sensorShowNotEnoughPop,
  buy: sensorConfirmNotEnoughPop,
  bought: sensorConfirmCreditsBuyPop,
  again: sensorRetryCreditsBuyPop,
};

export const creditsSteps = (step: CreditsStep): void => EVENTS[step]();
