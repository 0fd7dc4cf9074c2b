export {
  CreditCard as AmericanExpress,
  CreditCard as DinersClub,
  CreditCard as Discover,
  CreditCard as Jcb,
  CreditCard as MaestroCard,
  CreditCard as MasterCard,
  CreditCard as VisaCard,
} from 'lucide-react'
