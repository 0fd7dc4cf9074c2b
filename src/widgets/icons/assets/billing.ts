export {
  CircleCheck as Paid,
  Coins as Credit,
  ReceiptText as Bill,
  ReceiptText as BillError,
  TicketPercent as Promo,
  Undo2 as Refund,
} from 'lucide-react'
